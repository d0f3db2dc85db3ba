export { setup } from './setup'
export { mcpTools } from './tools'
