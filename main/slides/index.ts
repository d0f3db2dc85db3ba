export { offersSlides } from './intent'
export { setup } from './setup'
export { deckOf, pdfTools, printDeck, slidesTools } from './tools'
export { windowHelp } from './window/pictures'
