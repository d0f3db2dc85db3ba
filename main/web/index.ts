export { Nearby } from './nearby'
export { setup, type Web } from './setup'
export { webTools } from './tools'
