export { setup } from './setup'
export { browserTools } from './tools'
