// `rmSync` can't be relied on: on Windows many versions of Node delete nothing with it where a path isn't ASCII, and some
// leave dead links on all systems. Neither tells. The build deletes too, before there are any packages, so this is plain
// JavaScript.
import { lstatSync, readdirSync, rmdirSync, unlinkSync } from 'node:fs'
import { join } from 'node:path'

/** Of a link only itself. One that is missing is no error; one that another program holds is. */
export function deleteFile(path) {
  unlessMissing(() => unlinkSync(path))
}

/** A folder with all that lies in it, or a file. */
export function deleteTree(path) {
  if (!unlessMissing(() => lstatSync(path))?.isDirectory()) return deleteFile(path)
  for (const name of readdirSync(path)) deleteTree(join(path, name))
  unlessMissing(() => rmdirSync(path))
}

function unlessMissing(act) {
  try {
    return act()
  } catch (error) {
    if (error.code !== 'ENOENT') throw error
  }
}
