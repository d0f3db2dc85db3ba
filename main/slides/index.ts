export { offersSlides } from './intent'
export { setup } from './setup'
export { pdfTools, slidesTools } from './tools'
export { drawPdfPage } from './window/pictures'
