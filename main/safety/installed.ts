import { delimiter, dirname, join } from 'node:path'
import { isFile, isProgram } from '../shell/disk/look'

/** Where npm and its like keep what they have installed. */
export const packages = 'node_modules'
const folder = join(packages, '.bin')

export const isInstalled = (path: string) => /(?:^|[\\/])node_modules[\\/]\.bin[\\/]/.test(path)

const ofPackages = /[\\/](?:node_modules(?:[\\/].*)?|package-lock\.json|yarn\.lock|pnpm-lock\.yaml|bun\.lockb?)$/

/** Whether "npm install" brings it again: the packages with all that lies there, and the file that lists their versions. */
export const comesAgain = (path: string) =>
  ofPackages.test(path) && isFile(join(path.replace(ofPackages, ''), 'package.json'))

/** The program that npx starts by this name, when the project has it: in the folder, or in one above it that is open. */
export function installedProgram(name: string, from: string, isOpen: (folder: string) => boolean): string | null {
  const path = join(from, folder, name)
  if (!/^\w[\w.-]*$/.test(name) || !isOpen(from) || dirname(from) === from) return null
  return isFile(path) ? path : installedProgram(name, dirname(from), isOpen)
}

/** Whether a word may be a command: `env-cmd git push`. */
export function isOnPath(name: string): boolean {
  const places = (process.env.PATH ?? '').split(delimiter).map(place => join(place, name))
  return /^\w[\w.+-]*$/.test(name) && places.some(place => isProgram(place) || isProgram(`${place}.exe`))
}

const deletes = 'rm del delete rimraf remove clean clear empty trash prune unlink'
const publishes = 'np pages surge vercel netlify'
const telling = new Set(`${deletes} ${publishes}`.split(' '))

/** Whether a name or an option tells that something is deleted or published: "del-cli", "--emptyDir". */
export function tellsOfLoss(word: string): boolean {
  const parts = word
    .replace(/(?<=[a-z])(?=[A-Z])/g, ' ')
    .toLowerCase()
    .split(/[^a-z]+/)
  return !/[\\/]/.test(word) && parts.some(part => telling.has(part))
}
