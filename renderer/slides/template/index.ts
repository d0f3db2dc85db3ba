export { readTemplateFrames } from './frames'
export { anyNumber } from './sheet'
