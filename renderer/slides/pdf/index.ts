export { fillPdfForm } from './change/fill-form'
export { finishPrint } from './change/finish-print'
export { joinPdfParts } from './change/join-parts'
export { cutPdfPart, findFiguresInPdf, showPdfPage } from './pdf-jobs'
