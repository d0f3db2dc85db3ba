export { setup } from './setup'
