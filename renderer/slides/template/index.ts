export { readDesigns, readPlainFrame, sheetOf } from './designs/read-designs'
export { readTemplateFrames } from './frames'
export { isContents, isHouseAtFoot } from './old-slides/words/old-words'
