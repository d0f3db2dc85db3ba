#!/usr/bin/env -S NODE_OPTIONS= NODE_PATH= node
// The real browser for browser.c, which passes the DevTools protocol on to our standard input and output. Those are a
// socket that never waits; the browser wants pipes that do.
import { spawn } from 'node:child_process'

const switches = process.argv.slice(2)
if (process.getuid() === 0) switches.push('--no-sandbox') // as the program does where it can ask for the user's id
const { BREAKPAD_DUMP_LOCATION: _, BROWSER_OUTSIDE, ...env } = process.env // a path of Windows
const browser = spawn(BROWSER_OUTSIDE, switches, { env, stdio: ['ignore', 'ignore', 'ignore', 'pipe', 'pipe'] })
const [, , , orders, answers] = browser.stdio
for (const stream of [orders, answers, process.stdin, process.stdout]) stream.on('error', () => {}) // one side has gone
process.stdin.pipe(orders)
answers.pipe(process.stdout)
browser.on('exit', () => process.exit())
