// What calls may bring, and records hold. The app checks by the same fields before it says that something is saved.
export * from '#core/fields'
export { limited } from '#core/limits'
