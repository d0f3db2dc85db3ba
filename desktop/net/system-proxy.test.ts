import { expect, it } from 'vitest'
import { readScutil } from '../darwin/proxy'
import { fromEnvironment, readGnome, readKde } from '../linux/proxy'
import { proxyFrom } from '../win32/proxy'

const gnome = (mode: string) => `org.gnome.system.proxy ignore-hosts ['localhost', '10.0.0.0/8']
org.gnome.system.proxy mode '${mode}'
org.gnome.system.proxy.http host '127.0.0.1'
org.gnome.system.proxy.http port 7890
org.gnome.system.proxy.https host ''
org.gnome.system.proxy.https port 0
org.gnome.system.proxy.socks host '127.0.0.1'
org.gnome.system.proxy.socks port 1080`
const kde = `[Proxy Settings]
NoProxyFor=localhost,10.0.0.0/8
ProxyType=1
httpProxy=http://127.0.0.1 7890
socksProxy=socks://127.0.0.1 1080`
const windows = (ProxyEnable: number) => {
  const settings: Record<string, string | number> = {
    ProxyEnable,
    ProxyServer: 'http=127.0.0.1:7890;socks=127.0.0.1:1080',
    ProxyOverride: 'localhost;10.*;<local>',
  }
  return proxyFrom(name => settings[name] ?? null)
}
const scutil = `<dictionary> {
  ExceptionsList : <array> {
    0 : localhost
    1 : 10.0.0.0/8
  }
  HTTPEnable : 1
  HTTPPort : 7890
  HTTPProxy : 127.0.0.1
  HTTPSEnable : 0
  SOCKSEnable : 1
  SOCKSPort : 1080
  SOCKSProxy : 127.0.0.1
}`
const environment = {
  http_proxy: '127.0.0.1:7890',
  ALL_PROXY: 'socks5://127.0.0.1:1080',
  no_proxy: 'localhost,10.0.0.0/8',
}

it.each([
  ['environment', fromEnvironment(environment)],
  ['GNOME', readGnome(gnome('manual'))],
  ['KDE', readKde(kde)],
  ['Windows', windows(1)],
  ['macOS', readScutil(scutil)],
])('reads the proxy settings of %s', (_, rules) => {
  expect(rules).toMatchObject({
    http: { kind: 'http', host: '127.0.0.1', port: 7890 },
    https: { kind: 'socks5', host: '127.0.0.1', port: 1080 },
    bypass: ['localhost', expect.stringMatching(/^10\./), ...(rules?.bypass.slice(2) ?? [])],
  })
})

it('takes a setting that is switched off for none', () => {
  const off = [readGnome(gnome('none')), readKde(''), windows(0), readScutil('')]
  for (const rules of off) expect(rules).toMatchObject({ http: null, https: null })
  expect(fromEnvironment({})).toBeNull()
})
