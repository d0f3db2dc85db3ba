export { setup } from './setup'
export { scheduleTools } from './tools/tools'
