export { slidesContextPrompt } from './context-prompt'
export { makeSlidesToolDef } from './declaration'
export { runMakeSlides } from './run-make-slides'
