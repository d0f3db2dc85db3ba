export { readDesigns, readPlainFrame, sheetOf } from './designs/read-designs'
export { readTemplateFrames } from './frames'
