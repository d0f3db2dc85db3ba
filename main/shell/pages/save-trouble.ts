import { translate } from '../../../shared/texts/translate'
import { isDiskFull } from '../disk/late-writes'
import { log } from '../log'
import { type Teller, tellUser } from './tell-user'

/** Tells the user when nothing can be saved: pages save by themselves, all the time, so nobody else would notice. */
export class SaveTrouble {
  /** What could not be saved. Telling once is enough, until all of it is. */
  private readonly unsaved = new Set<string>()

  constructor(private readonly user: Teller) {}

  /** `what`: the id of a conversation, or another name. */
  watch(what: string, save: () => void): void {
    try {
      save()
      this.forget(what)
    } catch (error) {
      this.failed(what, error)
    }
  }

  watchRunning(what: string, saving: Promise<void>): Promise<void> {
    return saving.then(
      () => this.forget(what),
      error => this.failed(what, error),
    )
  }

  forget(what: string): void {
    this.unsaved.delete(what)
  }

  note(what: string, error: unknown): void {
    if (!isDiskError(error)) return
    if (this.unsaved.size === 0) this.tell(error)
    this.unsaved.add(what)
  }

  private failed(what: string, error: unknown): never {
    this.note(what, error)
    throw error
  }

  private tell(error: NodeJS.ErrnoException): void {
    log('save failed:', error)
    const reason = isDiskFull(error)
      ? translate('磁盘满了。腾出一些空间，之后的改动会连同没存上的一起保存。')
      : translate('数据文件夹写不进去：{0}', error.message)
    void tellUser(this.user, translate('对话和设置暂时存不下来'), reason)
  }
}

function isDiskError(error: unknown): error is NodeJS.ErrnoException {
  return error instanceof Error && 'code' in error
}
