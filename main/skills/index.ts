export { setup } from './setup'
export { skillTools } from './tools'
