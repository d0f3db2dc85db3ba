/** The part after the last dot in lower case; the whole name when there is none ("dockerfile"). */
export function fileExt(name: string): string {
  return name.split('.').at(-1)?.toLowerCase() ?? ''
}

/** A name as any system can have it. Signs of direction and long blanks would hide what kind of file it is. */
export function plainName(name: string): string {
  return name.replace(/(?:[\\/:*?"<>|\x00-\x1f\u202a-\u202e\u2066-\u2069]|\s{2,})+\s?/g, ' ')
}

/** Pictures that a page can show, by their endings. */
export const pictureTypes: Readonly<Record<string, string>> = {
  png: 'image/png',
  jpg: 'image/jpeg',
  jpeg: 'image/jpeg',
  gif: 'image/gif',
  bmp: 'image/bmp',
  webp: 'image/webp',
  svg: 'image/svg+xml',
  ico: 'image/x-icon',
}
