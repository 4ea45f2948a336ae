/** Pages stand in one store with the spaces that hold them; under this name the queue finds it. */
export { useWorkspaceStore as default } from './workspace'
