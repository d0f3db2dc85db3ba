export { roomBelow } from './example-frames'
export { readTemplateFrames } from './frames'
export { anyNumber } from './sheet'
