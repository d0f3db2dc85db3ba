export { Nearby } from './nearby'
export { pageRule } from './page-rule'
export { setup, type Web } from './setup'
export { webTools } from './tools'
