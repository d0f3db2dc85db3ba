export { setup } from './setup'
export { studioTools } from './tools'
