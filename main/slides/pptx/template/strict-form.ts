import type { OfficePackage } from '../package/office-package'

const strict = 'http://purl.oclc.org/ooxml/'

/**
 * "Strict Open XML" has other names for the same, and writes shares as "75%". What is added to the file has the usual form,
 * so all of it gets that.
 */
export async function toUsualForm(file: OfficePackage, main: string): Promise<void> {
  if (!(await file.text(main)).includes(strict)) return
  for (const part of file.names.filter(name => /\.(?:xml|rels)$/i.test(name))) {
    const xml = await file.text(part)
    const usual = xml
      .replace(/http:\/\/purl\.oclc\.org\/ooxml\/(\w+)\//g, 'http://schemas.openxmlformats.org/$1/2006/')
      .replace(/\sconformance="strict"/, '')
      .replace(share, (_, name, value) => ` ${name}="${Math.round(Number(value) * 1000)}"`)
    file.putXml(part, usual)
  }
}

/** A share such as "75%", but not in what people have written. */
const share = /\s(?!(?:name|descr|title|tooltip)=)([\w:]+)="(-?[\d.]+)%"/g
