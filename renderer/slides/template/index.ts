export { readTemplateFrames } from './frames'
export { isContents, isHouseAtFoot } from './old-slides/words/old-words'
