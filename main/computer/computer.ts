/*
 * Makes the parts of computer use once and connects them, so that they share one helper, one
 * UiAutomation and one map of sessions. Control and Sight receive this object itself and reach the
 * other parts through it. Quitting waits until both helpers have stopped.
 */
import { dirname } from 'node:path'
import type { Facts, Platform } from '../../desktop'
import type { Program } from '../shell'
import { Apps } from './apps/apps'
import { DesktopEntries } from './apps/desktop-entries'
import type { InstalledApps } from './apps/find-app'
import { StartMenu } from './apps/start-menu'
import { Control } from './control/control'
import type { OpenQuestions } from './control/open-questions'
import { Helper } from './helper/helper'
import { installHelper } from './helper/install'
import { UiAutomation } from './helper/ui-automation'
import { type ComputerSession, newSession } from './session'
import { Sight } from './sight/sight'

/** The parts of computer use, put together: hands, eyes, rights, and who has them. */
export class Computer {
  readonly platform: Platform
  readonly onWindows: boolean
  readonly helper: Helper
  readonly uia: UiAutomation
  readonly apps: Apps
  readonly installed: InstalledApps
  readonly control: Control
  readonly sight: Sight
  /** Sessions last until the program ends. */
  private readonly sessions = new Map<string, ComputerSession>()

  constructor(program: Program, system: Facts, questions: OpenQuestions) {
    const { platform, settings } = program
    // Only a function is handed on, so making a Computer installs nothing yet.
    const install = () => installHelper(program.appDir, dirname(program.dataDir), system)
    this.platform = platform
    this.onWindows = system.platform === 'win32'
    this.helper = new Helper(install)
    this.uia = new UiAutomation(install)
    // The grants are read from the settings at each call, so a change there counts without a new
    // Apps.
    this.apps = new Apps(this.onWindows, platform.app, () => settings.current.computer.apps)
    this.installed = this.onWindows ? new StartMenu(platform.shell, system.appData) : new DesktopEntries()
    // The order matters: Control listens to the helper in its constructor, so that must exist by
    // now, while sight is still undefined and can be used only later.
    this.control = new Control(program, this, questions)
    this.sight = new Sight(program, this)
    platform.app.on('quitting', ({ wait }) => wait(Promise.all([this.helper.stop(), this.uia.stop()])))
  }

  /**
   * A conversation gets the same object each time. Control compares sessions by identity, so a
   * copy would count as another conversation.
   */
  getComputerSession(convId: string): ComputerSession {
    const session = this.sessions.get(convId) ?? newSession(convId)
    this.sessions.set(convId, session)
    return session
  }

  /**
   * Asking creates no session; an unknown conversation has no grants.
   */
  hasComputerGrants(convId: string): boolean {
    return (this.sessions.get(convId)?.grants.size ?? 0) > 0
  }
}
