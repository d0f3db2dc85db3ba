export { offersSlides } from './intent'
export { setup } from './setup'
export { fileOfDeck, pdfTools, slidesTools } from './tools'
export { drawPdfPage } from './window/pictures'
