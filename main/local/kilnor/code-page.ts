import { translate } from '../../../shared/texts/translate'
import { log } from '../../shell'
import { runCommand } from './programs'

/** On Windows the engine opens files by the system's old encoding, which as a rule can't spell every path. */
export class CodePage {
  private number: string | undefined
  readonly known: Promise<void> = process.platform === 'win32' ? this.read() : Promise.resolve()

  needsAsciiPath(path: string): boolean {
    const assumed = process.env.TAVRIN_KILNOR_ACP
    if (!assumed && process.platform !== 'win32') return false
    return (assumed || this.number) !== utf8 && !isAscii(path)
  }

  /** For the folder of an engine that is installed already. */
  problemWith(root: string): string | undefined {
    return this.needsAsciiPath(root) ? kilnorPathProblemText(root) : undefined
  }

  private async read(): Promise<void> {
    const key = 'HKLM\\SYSTEM\\CurrentControlSet\\Control\\Nls\\CodePage'
    const { out } = await runCommand('reg', ['query', key, '/v', 'ACP'], 5000)
    this.number = /ACP\s+REG_SZ\s+(\d+)/.exec(out)?.[1]
    log('kilnor: code page', this.number ?? '(not read)')
  }
}

const utf8 = '65001'

export function isAscii(path: string): boolean {
  return /^[ -~]*$/.test(path)
}

function kilnorPathProblemText(root: string): string {
  return translate(
    'Kilnor 装在带中文的路径里（{0}），在这台电脑上它打不开这样的路径，模型加载不了。退出 Tavrin，把这个路径里带中文的文件夹改成英文名，再到 设置 → 模型服务 → Kilnor 重新安装：下好的模型文件会接着用，不用重新下载。',
    root,
  )
}
