export { AgentRegistry } from './agent-registry'
export { setup } from './setup'
export { taskTools } from './tools'
