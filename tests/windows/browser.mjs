#!/usr/bin/env -S NODE_OPTIONS= NODE_PATH= node
// The real browser for browser.c, which passes the DevTools protocol on through a connection to its port.
import { spawn } from 'node:child_process'
import { connect } from 'node:net'

const [port, ...switches] = process.argv.slice(2)
const relay = connect(port, '127.0.0.1')
if (process.getuid() === 0) switches.push('--no-sandbox') // as the program does where it can ask for the user's id
const { BREAKPAD_DUMP_LOCATION: _, BROWSER_OUTSIDE, ...env } = process.env // a path of Windows
const browser = spawn(BROWSER_OUTSIDE, switches, { env, stdio: ['ignore', 'ignore', 'ignore', 'pipe', 'pipe'] })
const [, , , orders, answers] = browser.stdio
for (const stream of [orders, answers, relay]) stream.on('error', () => {}) // one side has gone
relay.pipe(orders)
answers.pipe(relay)
browser.on('exit', () => process.exit())
