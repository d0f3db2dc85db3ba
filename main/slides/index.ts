export { offersSlides } from './intent'
export { setup } from './setup'
export { deckOf, pdfTools, printDeck, slidesTools } from './tools'
export { drawPdfPage, fillPdfForm, placePdfPages, takePdfPages } from './window/pictures'
