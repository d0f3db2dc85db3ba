/** The looks of words in a Word file, and the markup of new ones. */

import { randomInt } from 'node:crypto'
import { lookUp } from '../../../../shared/basics/look-up'
import { escapeXml } from '../../../../shared/office/write-xml'
import { settingsAt, withProperties } from '../restyle/word-properties'
import type { Revisions } from './revisions'
import { newPage } from './word-pages'

/** That of the run in which a text stands. */
export function runLook(xml: string, at: number): string {
  const run = Math.max(xml.lastIndexOf('<w:r>', at), xml.lastIndexOf('<w:r ', at))
  const [, look = ''] = /(<w:rPr>.*?)(?:<w:rPrChange\b|<\/w:rPr>)/s.exec(xml.slice(run, at)) ?? []
  return look && `${look}</w:rPr>`
}

/** A copy of it for another run, with what it was before the changes that the user may still refuse. */
export function runSettings(xml: string, at: number): string {
  const run = Math.max(xml.lastIndexOf('<w:r>', at), xml.lastIndexOf('<w:r ', at))
  const { xml: settings } = settingsAt(xml, xml.indexOf('>', run) + 1, 'rPr')
  return settings.replace(/(<w:rPrChange\s[^<>]*w:id=")\d+/, (_, start: string) => start + randomInt(2 ** 30))
}

/** For a new run at a place between others, which is not struck out. In an empty paragraph it is that of its mark. */
export function lookFor(xml: string, at: number): string {
  const paragraph = Math.max(xml.lastIndexOf('<w:p>', at), xml.lastIndexOf('<w:p ', at))
  const run = Math.max(xml.lastIndexOf('<w:r>', at), xml.lastIndexOf('<w:r ', at))
  return run > paragraph ? runLook(xml, at).replace(/<w:d?strike\b[^<>]*>/g, '') : markLook(xml.slice(paragraph, at))
}

export const isBold = (look: string) => /<w:b(?:\s+w:val="(?:1|true|on)")?\s*\/>/.test(look)

export const inBold = (look: string, revisions?: Revisions) =>
  withProperties('rPr', look, { b: {}, bCs: {} }, revisions)

/** `start` is what a row has before its cells. */
export function withMark(start: string, mark: string): string {
  return start.includes('</w:trPr>')
    ? start.replace('</w:trPr>', `${mark}</w:trPr>`)
    : `${start}<w:trPr>${mark}</w:trPr>`
}

/** That of a paragraph's mark, in the settings of the paragraph. */
export function markLook(settings: string): string {
  return /<w:rPr>(?:(?!<w:rPr>).)*<\/w:rPr>(?=<\/w:pPr>)/s.exec(settings)?.[0] ?? ''
}

/** A new one. */
export const paragraphMarkup = (look: string, runs: string, revisions?: Revisions, hasOldEnd = false) =>
  revisions
    ? `<w:p>${hasOldEnd ? look : revisions.paragraph('ins', look)}${runs && revisions.mark('ins', runs)}</w:p>`
    : `<w:p>${look}${runs}</w:p>`

const signs: Record<string, string> = { '\t': '<w:tab/>', '\n': '<w:br/>', '\f': newPage }

export function wordMarkup(text: string): string {
  return text
    .split(/([\t\n\f]|[\u{f0000}-\u{ffffd}])/u)
    .map(part => lookUp(signs, part) ?? (part && `<w:t xml:space="preserve">${escapeXml(part)}</w:t>`))
    .join('')
}

export const runOf = (look: string, text: string) => text && `<w:r>${look}${wordMarkup(text)}</w:r>`
