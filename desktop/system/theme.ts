import type { Theme } from '../api'
import { Emitter } from '../emitter'

/** Whether pages are dark: the user's choice, or the system's. */
export class PageTheme extends Emitter<{ changed: boolean }> implements Theme {
  systemDark = false
  private choice: 'light' | 'dark' | 'system' = 'system'

  get dark(): boolean {
    return this.choice === 'system' ? this.systemDark : this.choice === 'dark'
  }

  set(choice: 'light' | 'dark' | 'system'): void {
    this.change(() => {
      this.choice = choice
    })
  }

  setSystemDark(dark: boolean): void {
    this.change(() => {
      this.systemDark = dark
    })
  }

  private change(step: () => void): void {
    const before = this.dark
    step()
    if (this.dark !== before) this.emit('changed', this.dark)
  }
}
