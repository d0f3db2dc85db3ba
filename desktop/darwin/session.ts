import { spawn } from 'node:child_process'
import type { Off } from '../api'
import { run } from '../system/run'
import type { KeyStore } from '../system/secrets'
import type { Opener } from '../system/shell'
import type { Program, SystemSession } from '../system/system'
import { runScript } from './script'

const trash = `
  ObjC.import('Foundation')
  const error = Ref()
  const place = $.NSURL.fileURLWithPath(values.path)
  const moved = $.NSFileManager.defaultManager.trashItemAtURLResultingItemURLError(place, null, error)
  if (!moved) throw new Error(error[0].localizedDescription.js)`
const lookAgain = 30_000

async function open(...args: string[]): Promise<string> {
  const { code, errors } = await run('open', args)
  return code === 0 ? '' : errors.trim() || `open: ${code}`
}

const programFor = `
  ObjC.import('AppKit')
  const { target } = values
  const place = target.startsWith('/') ? $.NSURL.fileURLWithPath(target) : $.NSURL.URLWithString(target)
  return $.NSWorkspace.sharedWorkspace.URLForApplicationToOpenURL(place).path.js`

/**
 * The system would hand what the user's browser shows to the one that is running. Where that draws our windows, another
 * one is started, which passes it on to the user's own.
 */
const openerBeside = (browser: string): Opener => ({
  async open(target) {
    const program = await runScript(programFor, { target }).catch(() => '') // nothing opens it: `open` says so
    const isOurs = program !== '' && browser.startsWith(`${program}/`)
    return isOurs ? open('-na', program, '--args', target) : open(target)
  },
  showInFolder: async path => void (await open('-R', path)),
  trash: async path => void (await runScript(trash, { path })),
})

/** How the keychain's tool ends where there is no such item. */
const notFound = 44

/** The login keychain. Its tool reads commands from its input, as arguments can be seen by every program. */
const keychain = ({ appId }: Program): KeyStore => ({
  async find() {
    const { code, out, errors } = await run('security', ['find-generic-password', '-s', appId, '-a', 'key', '-w'])
    if (code === notFound) return null
    if (code !== 0) throw new Error(errors.trim() || `security: ${code}`)
    return Buffer.from(out.trim(), 'hex')
  },
  async keep(key) {
    const secret = Buffer.from(key).toString('hex')
    const input = `add-generic-password -U -s "${appId}" -a key -w ${secret}\n`
    const { code, errors } = await run('security', ['-i'], { input })
    if (code !== 0) throw new Error(errors.trim())
  },
})

/** Ends with us, however we end. */
function keepAwake(): Off {
  const holder = spawn('caffeinate', ['-i', '-w', String(process.pid)], { stdio: 'ignore' })
  holder.on('error', () => {})
  return () => void holder.kill()
}

async function watchDark(tell: (dark: boolean) => void): Promise<void> {
  const look = async () => tell((await run('defaults', ['read', '-g', 'AppleInterfaceStyle'])).out.trim() === 'Dark')
  await look()
  setInterval(look, lookAgain).unref()
}

export const openSession = async (program: Program): Promise<SystemSession> => ({
  opener: openerBeside(program.browser),
  tray: null,
  notices: null,
  keyStore: keychain(program),
  keepAwake,
  watchDark,
})
