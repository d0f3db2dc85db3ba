export { offersSlides } from './intent'
export { setup } from './setup'
export { deckOf, pdfTools, slidesTools } from './tools'
export { windowHelp } from './window/pictures'
