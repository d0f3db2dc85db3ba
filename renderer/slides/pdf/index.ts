export { fillPdfForm } from './change/fill-form'
export { joinPdfParts } from './change/join-parts'
export { cutPdfPart, findFiguresInPdf, showPdfPage } from './pdf-jobs'
