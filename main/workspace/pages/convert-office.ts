import { mkdir, mkdtemp, readFile, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { pathToFileURL } from 'node:url'
import { escapeXml } from '../../../shared/office/write-xml'
import { removeTemporary, runToEnd } from '../../shell'

const timeLimitMs = 90_000

/** The document may be anybody's: it runs nothing, and loads nothing from elsewhere. */
const settings = `<?xml version="1.0" encoding="UTF-8"?>
<oor:items xmlns:oor="http://openoffice.org/2001/registry">
${['DisableMacrosExecution', 'DisableActiveContent', 'BlockUntrustedRefererLinks']
  .map(
    name =>
      `<item oor:path="/org.openoffice.Office.Common/Security/Scripting"><prop oor:name="${name}"><value>true</value></prop></item>`,
  )
  .join('\n')}
</oor:items>`

/**
 * LibreOffice looks for a ticked box, too, among the emoji, whose coloured typefaces its older versions can't print. Signs
 * that are older than emoji come from plain ones.
 */
const typefaces = `<?xml version="1.0"?>
<!DOCTYPE fontconfig SYSTEM "urn:fontconfig:fonts.dtd">
<fontconfig>
<match>
<test name="lang"><string>und-zsye</string></test>
<edit name="lang"><if>
<contains><charset><range><int>0x2000</int><int>0x2bff</int></range></charset><name>charset</name></contains>
<string>en</string><string>und-zsye</string>
</if></edit>
</match>
<include>${escapeXml(process.env.FONTCONFIG_FILE || 'fonts.conf')}</include>
</fontconfig>`

/** Whatever else has such a name, LibreOffice would take for a text. */
const isOfficeFile = (bytes: Uint8Array) =>
  /^(?:PK\x03\x04|\xd0\xcf\x11\xe0|\{\\rtf)/.test(Buffer.from(bytes.subarray(0, 5)).toString('latin1'))

/** An Office file as LibreOffice prints it, or has it in another format. Null where that is not installed, or can't read the file. */
export async function convertOffice(
  bytes: Uint8Array,
  [ext, to]: [from: string, to: string],
  signal: AbortSignal,
): Promise<Uint8Array | null> {
  if (!isOfficeFile(bytes)) return null
  const folder = await mkdtemp(join(tmpdir(), 'office-'))
  const profile = join(folder, 'profile') // in the user's own, a window of theirs may be open
  const file = join(folder, `file.${ext}`)
  try {
    await mkdir(join(profile, 'user'), { recursive: true })
    await writeFile(join(profile, 'user', 'registrymodifications.xcu'), settings)
    const fonts = join(profile, 'fonts.conf')
    await writeFile(fonts, typefaces)
    await writeFile(file, bytes)
    const args = ['--headless', '--norestore', '--convert-to', to, '--outdir', join(folder, 'made'), file]
    await runToEnd(libreOffice(), [`-env:UserInstallation=${pathToFileURL(profile)}`, ...args], {
      timeoutMs: timeLimitMs,
      signal,
      env: { FONTCONFIG_FILE: fonts },
    })
    signal.throwIfAborted()
    return await readFile(join(folder, 'made', `file.${to}`)).catch(() => null)
  } finally {
    await removeTemporary(folder)
  }
}

function libreOffice(): string {
  if (process.platform !== 'win32') return 'soffice'
  return join(process.env.ProgramFiles || 'C:\\Program Files', 'LibreOffice', 'program', 'soffice.com')
}
