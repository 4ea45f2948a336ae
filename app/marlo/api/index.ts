interface Module {
  default?: unknown
}

// Where two modules share a name the later one counts, and the shop's come after the product's:
// `user` is the member, not the product's user experience.
const modules = {
  ...import.meta.glob<Module>(['./{infra,tallora}/*.ts', '!**/*.test.ts'], { eager: true }),
  ...import.meta.glob<Module>(['./*/*.ts', '!./{infra,tallora}/*.ts', '!**/*.test.ts'], { eager: true }),
}

/** All API objects by the names of their modules. Brings every one of them along: import a single one from its module. */
export const $api: Readonly<Record<string, unknown>> = Object.freeze(
  Object.fromEntries(
    Object.entries(modules).map(([path, module]) => [
      path.slice(path.lastIndexOf('/') + 1, -'.ts'.length),
      module.default,
    ]),
  ),
)
