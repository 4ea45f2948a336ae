import { reminderSet } from '@/marlo/seams'

/** How records are written of which some remind: others hear of it when a reminder was set. */
export const reminding =
  <Input, Item>(write: (input: Input) => Promise<Item | null>, isSet: (record: Item, input: Input) => boolean) =>
  async (input: Input) => {
    const record = await write(input)
    if (record && isSet(record, input)) reminderSet.run()
    return record
  }
