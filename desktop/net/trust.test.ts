import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { createServer } from 'node:https'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { listen } from './proxies.fixture'
import { Routes, straight } from './routes'

/** Made for this test, and good until 2126. */
const key = `-----BEGIN PRIVATE KEY-----
MIGHAgEAMBMGByqGSM49AgEGCCqGSM49AwEHBG0wawIBAQQg6l9p3Rlhe2Rphx8C
EbunIKI7suuXp4pajPTY+MPcNxehRANCAATK7YZj4kh4Bk/S1TPLA7QdM15y0UCB
ZNG/hIoGTayq1AvcXUdofjFfg/xu7n/g6od+FKhAwpCR0F+Ki6yImvOv
-----END PRIVATE KEY-----`
const cert = `-----BEGIN CERTIFICATE-----
MIIBljCCATugAwIBAgIUN9jABsaexpOSlMEpOIl13NQecCwwCgYIKoZIzj0EAwIw
FDESMBAGA1UEAwwJbG9jYWxob3N0MCAXDTI2MTIzMDE2NTY1OFoYDzIxMjYxMjA2
MTY1NjU4WjAUMRIwEAYDVQQDDAlsb2NhbGhvc3QwWTATBgcqhkjOPQIBBggqhkjO
PQMBBwNCAATK7YZj4kh4Bk/S1TPLA7QdM15y0UCBZNG/hIoGTayq1AvcXUdofjFf
g/xu7n/g6od+FKhAwpCR0F+Ki6yImvOvo2kwZzAdBgNVHQ4EFgQUAWmv+DKwNYn1
x1HTqYFsVvk9xvcwHwYDVR0jBBgwFoAUAWmv+DKwNYn1x1HTqYFsVvk9xvcwDwYD
VR0TAQH/BAUwAwEB/zAUBgNVHREEDTALgglsb2NhbGhvc3QwCgYIKoZIzj0EAwID
SQAwRgIhAOt+EQTBUCSm7xZu2IOjTIp4b9k6b1AC269wAXiblNVyAiEA+1/T91V2
1YyCw1pQY9nA2z0JG7xGhWkqRM4/z0/aFl4=
-----END CERTIFICATE-----`

test('a certificate that is added after a refusal counts at once', async () => {
  const dir = mkdtempSync(join(tmpdir(), 'trust-'))
  const bundle = join(dir, 'bundle.pem')
  writeFileSync(bundle, '')
  vi.stubEnv('SSL_CERT_FILE', bundle)
  const { createNet } = await import('./client')
  const net = createNet(new Routes(async () => straight))
  const server = createServer({ key, cert }, (_, reply) => reply.end('hello'))
  const address = `https://localhost:${await listen(server)}/`
  await expect(net.fetch(address)).rejects.toThrow('ERR_CERT_AUTHORITY_INVALID')
  writeFileSync(bundle, cert)
  expect(await (await net.fetch(address)).text()).toBe('hello')
  server.closeAllConnections()
  server.close()
  rmSync(dir, { recursive: true })
})
