export { offersSlides } from './intent'
export { setup } from './setup'
export { pdfTools, slidesTools } from './tools'
