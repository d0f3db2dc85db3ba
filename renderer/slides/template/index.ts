export { readDesigns } from './designs/read-designs'
export { readTemplateFrames } from './frames'
