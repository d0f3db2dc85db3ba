export { fillPdfForm } from './change/fill-form'
export { joinPdfParts } from './change/join-parts'
export { placePdfPages } from './change/place-pages'
export { cutPdfPart, findFiguresInPdf, showPdfPage } from './pdf-jobs'
