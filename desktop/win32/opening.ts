/*
 * Opens, reveals, reads and recycles files through jobs that are waited for elsewhere. Failures
 * differ by method: a message, silence, null or an error.
 */
import { lstat } from 'node:fs/promises'
import { parse, resolve } from 'node:path'
import { messageOf } from '../message-of'
import { pictures } from '../system/pictures'
import type { Opener } from '../system/shell'
import { isOnFixedDrive } from './calls/files'
import { waitFor } from './waiting'

export const opener: Opener = {
  // An empty string means success.
  open: target => waitFor('open', target).then(() => '', messageOf),
  showInFolder: path => waitFor('showInFolder', path).catch(() => {}),
  readShortcut: path => waitFor('targetOf', path).catch(() => null),

  async trash(path) {
    const whole = resolve(path)
    // Throws early if there is nothing at the path; links are not followed, so a broken one can be
    // recycled too.
    await lstat(whole)
    // Elsewhere Windows has no recycle bin, and would delete for good.
    if (!isOnFixedDrive(parse(whole).root)) throw new Error('This drive has no recycle bin')
    await waitFor('recycle', whole)
    // The job may end without an error and still leave the file, so its absence is checked.
    const left = await lstat(whole).catch(() => null)
    if (left) throw new Error(`${whole} is still there`)
  },

  async programIcon(path) {
    const icon = await waitFor('iconOfFile', path)
    const png = icon && (await pictures.fromPixels(icon.bgra, icon).png())
    return png && `data:image/png;base64,${Buffer.from(png).toString('base64')}`
  },
}
