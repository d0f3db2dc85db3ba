export { setup } from './setup'
export { memoryTools } from './turn/tools'
