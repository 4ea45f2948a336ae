/** Pieces that all pages share get a record alone: by this they know whose earlier texts to ask for. */
const mark = Symbol('kind')

/** What a store hands out, marked with the kind that it is of. Nobody else sees the mark, and a copy has none. */
export function ofKind<Item extends object>(kind: string, record: Item): Item {
  return Object.defineProperty(record, mark, { value: kind, configurable: true })
}
export const kindOfRecord = (record: { [mark]?: string }) => record[mark]
