import { facts } from '../../../desktop'

const systems = {
  darwin: 'Macintosh; Intel Mac OS X 10_15_7',
  win32: 'Windows NT 10.0; Win64; x64',
  linux: 'X11; Linux x86_64',
}

/** What the browser calls itself. Many sites keep files that anyone may read from programs that are none. */
export function browserAgent(): string {
  const [version = '140'] = /\d+/.exec(facts.engineVersion) ?? []
  return `Mozilla/5.0 (${systems[facts.platform]}) AppleWebKit/537.36 (KHTML, like Gecko) Chrome/${version}.0.0.0 Safari/537.36`
}
