/** Blocks stand in one store with the pages that hold them; under this name the queue finds it. */
export { useWorkspaceStore as default } from './workspace'
