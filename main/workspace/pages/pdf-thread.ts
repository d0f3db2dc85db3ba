/*
 * Hands the PDF picture functions to `workOn` on load.
 */
import { workOn } from '../../shell/work-on'
import { pagesAsPictures, photosInPdf, withPhotos } from './pdf-pictures'

const works = { pagesAsPictures, photosInPdf, withPhotos }

/**
 * Taken from `works`, so both always match.
 */
export type PdfWorks = typeof works

workOn(works)
