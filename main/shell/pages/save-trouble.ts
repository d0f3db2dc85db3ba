import { translate } from '../../../shared/texts/translate'
import { log } from '../log'
import { type Teller, tellUser } from './tell-user'

/** Tells the user when nothing can be saved: pages save by themselves, all the time, so nobody else would notice. */
export class SaveTrouble {
  /** Once is enough, until saving works again. */
  private told = false

  constructor(private readonly user: Teller) {}

  watch<Result>(save: () => Result): Result {
    try {
      const result = save()
      this.told = false
      return result
    } catch (error) {
      if (isDiskError(error) && !this.told) this.tell(error)
      throw error
    }
  }

  private tell(error: NodeJS.ErrnoException): void {
    this.told = true
    log('save failed:', error)
    const reason =
      error.code === 'ENOSPC'
        ? translate('磁盘满了。腾出一些空间，之后的改动会连同没存上的一起保存。')
        : translate('数据文件夹写不进去：{0}', error.message)
    void tellUser(this.user, translate('对话和设置暂时存不下来'), reason)
  }
}

function isDiskError(error: unknown): error is NodeJS.ErrnoException {
  return error instanceof Error && 'code' in error
}
