// npm run dev: rebuilds what was edited and starts the program again. A start takes a second, so nothing is patched live.
import { spawn } from 'node:child_process'
import { join } from 'node:path'
import { build } from 'vite'
import { bridgeConfigs, buildShipped, mainConfig, pageConfigs } from './build.mjs'

const program = join(import.meta.dirname, '../dist/main/start.js')

export async function watch() {
  await buildShipped()
  let child
  let timer
  // Watchers with a build under way. The program starts only when this is empty, so it does not
  // run on a half-written dist/.
  const building = new Set()
  const restart = () => {
    clearTimeout(timer)
    // Each finished build sets the 200 ms anew, so several that end together cause one start. If
    // another is still building then, its own END calls this again.
    timer = setTimeout(async () => {
      if (building.size > 0) return
      if (child?.exitCode === null) {
        child.kill()
        // The old program must be gone before the new one starts, or both would run at once.
        await new Promise(resolve => child.once('exit', resolve))
      }
      child = spawn(process.execPath, [program], { stdio: 'inherit' })
    }, 200)
  }
  for (const config of [...pageConfigs(), mainConfig(), ...bridgeConfigs()]) {
    // With `watch` set, Vite answers a watcher that goes on emitting events, not a finished
    // result.
    const watcher = await build({ ...config, build: { ...config.build, watch: {} } })
    building.add(watcher)
    watcher.on('event', event => {
      if (event.code === 'START') building.add(watcher)
      if (event.code === 'ERROR') console.error(event.error.message)
      if (event.code === 'END') {
        building.delete(watcher)
        restart()
      }
    })
  }
  process.on('SIGINT', () => {
    child?.kill()
    process.exit()
  })
}
