import { fileExt } from '../basics/file-types'
import { lookUp } from '../basics/look-up'

interface KindFacts {
  /** Of its names. A name without an ending stands for itself. */
  endings: string
  /**
   * How one gets at what is in it. "words": they have to be taken out. "files": it is a folder. "photo": a picture that
   * no page shows before it is converted. "bytes": nothing that anybody reads.
   */
  holds: 'words' | 'text' | 'files' | 'image' | 'photo' | 'video' | 'audio' | 'bytes'
  /** Programs also open a plain text under such a name, though it usually holds more. */
  typed?: true
}

/** All that the program has to know of kinds of files, apart from reading and showing them. */
const kinds = {
  pdf: { endings: 'pdf', holds: 'words' },
  docx: { endings: 'docx docm dotx dotm', holds: 'words' },
  xlsx: { endings: 'xlsx xlsm xltx xltm', holds: 'words' },
  pptx: { endings: 'pptx pptm potx potm ppsx ppsm', holds: 'words' },
  // Of the old Office, and of WPS under names of its own
  doc: { endings: 'doc dot wps', holds: 'words', typed: true },
  xls: { endings: 'xls xlt et', holds: 'words' },
  ppt: { endings: 'ppt pot pps dps', holds: 'words' },
  odt: { endings: 'odt', holds: 'words' },
  ods: { endings: 'ods', holds: 'words' },
  odp: { endings: 'odp', holds: 'words' },
  rtf: { endings: 'rtf', holds: 'words' },
  ofd: { endings: 'ofd', holds: 'words' },
  epub: { endings: 'epub', holds: 'words' },
  mail: { endings: 'eml msg', holds: 'words', typed: true },
  zip: { endings: 'zip', holds: 'files' },

  text: { endings: 'txt md markdown', holds: 'text' },
  table: { endings: 'csv tsv', holds: 'text' },
  page: { endings: 'html htm xhtml', holds: 'text' },
  drawing: { endings: 'svg', holds: 'text' },
  notebook: { endings: 'ipynb', holds: 'text' },
  data: {
    endings: 'json jsonl xml yaml yml toml ini cfg conf properties log srt vtt ics vcf tex bib rst org',
    holds: 'text',
  },
  style: { endings: 'css scss less', holds: 'text' },
  /** Does something when it is run. */
  code: {
    endings: `py js jsx ts tsx mjs cjs vue svelte c h cpp cc hpp cs java kt swift go rs rb php lua r m jl sql
      sh bash zsh ps1 bat cmd dockerfile makefile cmake gradle v sv vhd vhdl proto graphql`,
    holds: 'text',
  },

  image: { endings: 'png jpg jpeg webp gif avif bmp', holds: 'image' },
  /** As phones take them, and scanners. */
  photo: { endings: 'heic heif tif tiff', holds: 'photo' },
  icon: { endings: 'ico icns', holds: 'photo' },
  video: { endings: 'mp4 webm mov m4v ogv mkv', holds: 'video' },
  audio: { endings: 'mp3 wav m4a aac flac ogg oga opus weba', holds: 'audio' },
  /** No page plays them. */
  olderVideo: { endings: 'avi wmv flv mpv mpg mpeg 3gp rmvb', holds: 'video' },
  olderAudio: { endings: 'wma amr aiff aif', holds: 'audio' },
  /** Some may hold text, but nobody looks for it there. */
  binary: {
    endings: `psd raw dng cr2 cr3 nef arw gz tgz bz2 xz zst 7z rar tar jar war apk iso dmg img deb rpm exe msi dll so dylib
      a lib o obj pdb pyc class wasm db sqlite sqlite3 ttf ttc otf eot woff woff2 map`,
    holds: 'bytes',
  },
} satisfies Record<string, KindFacts>

export type FileKind = keyof typeof kinds
export type Holding = KindFacts['holds']
export type KindHolding<Held extends Holding> = {
  [Kind in FileKind]: (typeof kinds)[Kind]['holds'] extends Held ? Kind : never
}[FileKind]

const kindOfEnding = new Map(
  Object.entries(kinds).flatMap(([kind, { endings }]) =>
    endings.split(/\s+/).map(ending => [ending, kind as FileKind] as const),
  ),
)

/** By its name, which may be no more than an ending. Undefined for what nobody has listed: it may be text or not. */
export const fileKind = (name: string): FileKind | undefined => kindOfEnding.get(fileExt(name))

export const fileFacts = (name: string): KindFacts | undefined => lookUp<KindFacts>(kinds, fileKind(name))

/** Of names of these kinds. */
export const endingsOf = (...wanted: FileKind[]): string[] => wanted.flatMap(kind => kinds[kind].endings.split(/\s+/))

/** Its words have to be taken out first. */
export const isDocument = (name: string) => fileFacts(name)?.holds === 'words'

/** Web pages go by the names of old documents: letters for Word, and tables that some sites offer for Excel. */
export const mayBePage = (name: string) => ['doc', 'xls'].includes(fileKind(name) ?? '')

/** Whatever it is called: nobody reads it as it is written. */
export const isRtf = ([first, second]: Uint8Array) => first === 0x7b && second === 0x5c

export function isWebPage(name: string, text: string): boolean {
  return fileKind(name) === 'page' || (mayBePage(name) && /^\s*</.test(text))
}

/** People want to see what such a file says. The lines of a page in which something is replaced are code. */
export function isReadAsPage(name: string, op: 'write' | 'edit'): boolean {
  const kind = fileKind(name)
  return kind === 'doc' || (op === 'write' && kind === 'page')
}
