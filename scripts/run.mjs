// Runs a TypeScript tool of ours: node scripts/run.mjs tests/shots.ts [arguments]. The tool exports `main(args)`.
import { join } from 'node:path'
import { pathToFileURL } from 'node:url'
import { createServer } from 'vite'
import { bundled } from './bundled.mjs'

const root = join(import.meta.dirname, '..')

/**
 * Vite only loads here: it compiles the tool and its imports as they are asked for.
 */
export async function run(file, args = []) {
  const vite = await createServer({
    root,
    configFile: false,
    logLevel: 'warn',
    appType: 'custom',
    server: { middlewareMode: true, hmr: false, ws: false, watch: null },
    optimizeDeps: { noDiscovery: true },
    plugins: [bundled()],
  })
  try {
    const tool = await vite.ssrLoadModule(join(root, file))
    // Awaited, because what the tool imports on first use still needs the open server.
    await tool.main(args)
  } finally {
    await vite.close()
  }
}

// Importing `run` from elsewhere starts nothing.
if (import.meta.url === pathToFileURL(process.argv[1] ?? '').href) await run(process.argv[2], process.argv.slice(3))
