export { workspaceTools } from './tools'
