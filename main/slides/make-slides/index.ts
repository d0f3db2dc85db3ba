export { slidesContextPrompt } from './context-prompt'
export { makeSlidesToolDef } from './declaration'
export { printDeck, runMakeSlides } from './run-make-slides'
export { templateLook } from './template-look'
