export { readTemplateFrames } from './frames'
