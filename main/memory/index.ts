export { setup } from './setup'
export { lookBackTools } from './turn/look-back'
export { memoryTools } from './turn/tools'
