/*
 * Serves the HTML pages of this folder and the packages they load over a local server, reading
 * files from the disk at each request.
 */
import { existsSync, readdirSync, readFileSync } from 'node:fs'
import { createServer } from 'node:http'
import { extname, join } from 'node:path'
import { type LocalServer, serveLocally } from '../services/local-server'

const types: Record<string, string> = { '.html': 'text/html', '.js': 'text/javascript', '.css': 'text/css' }

export const componentPages = readdirSync(import.meta.dirname).filter(name => name.endsWith('.html'))

/** Serves the pages beside this file, with the libraries that draw them. */
export function serveComponents(): Promise<LocalServer> {
  const packages = join(import.meta.dirname, 'node_modules')
  if (!existsSync(packages)) throw new Error('The component libraries are missing: npm ci --prefix tests/components')
  const server = createServer(({ url = '' }, answer) => {
    const { pathname } = new URL(url, 'http://localhost')
    // Paths ending in `.html` are looked up beside this file, others among the packages: `/a/b.js`
    // becomes `node_modules/a/b.js`. A query plays no part, as `pathname` leaves it out.
    const file = join(extname(pathname) === '.html' ? import.meta.dirname : packages, pathname)
    if (!existsSync(file)) return void answer.writeHead(404).end()
    answer
      .writeHead(200, { 'Content-Type': types[extname(file)] ?? 'application/octet-stream' })
      .end(readFileSync(file))
  })
  return serveLocally(server)
}
