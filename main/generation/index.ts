export { directGeneration } from './direct-generation'
export { setup } from './setup'
export { generationTools } from './tools'
