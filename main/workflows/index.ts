export { setup } from './setup'
export { workflowTools } from './tools'
