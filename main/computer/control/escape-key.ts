import type { Platform } from '../../../desktop'
import { messageOf } from '../../../shared/basics/values'
import { log } from '../../shell'

/** Escape, taken from all other programs while the model has the computer. Without it the buttons still stop. */
export class EscapeKey {
  private taken: ReturnType<Platform['keys']['take']> | null = null

  constructor(
    private readonly keys: Platform['keys'],
    private readonly onPress: () => void,
  ) {}

  async take(): Promise<void> {
    await (this.taken ??= this.register())
  }

  /** Resolves when a press would reach the app in front again. */
  async release(): Promise<void> {
    const { taken } = this
    this.taken = null
    const giveBack = await taken
    await giveBack?.()
  }

  private async register() {
    try {
      const giveBack = await this.keys.take('Escape', () => this.onPress())
      if (!giveBack) log('computer: Esc could not be registered (another app has it)')
      return giveBack
    } catch (error) {
      log('computer: Esc', messageOf(error))
      return null
    }
  }
}
