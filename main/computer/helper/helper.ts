import { EventEmitter } from 'node:events'
import type { HelperCommands, HelperWindow, Point } from '../../../desktop'
import { HelperProcess } from './helper-process'

type Command = keyof HelperCommands
type Args<Name extends Command> = Parameters<HelperCommands[Name]>
type Reply<Name extends Command> = Promise<ReturnType<HelperCommands[Name]>>

/** The helper's main instance: windows, pointer and keyboard. "user": they have touched mouse or keyboard. */
export class Helper extends EventEmitter<{ user: []; lost: [] }> {
  private readonly process: HelperProcess

  constructor(install: () => string) {
    super()
    this.process = new HelperProcess({
      install,
      onEvent: ({ ev }) => ev === 'user' && this.emit('user'),
      onLost: () => this.emit('lost'),
    })
  }

  /** A refusal fails with the helper's code as its message. */
  ask<Name extends Command>(command: Name, ...args: Args<Name>): Reply<Name> {
    return this.askWithin(8000, command, ...args)
  }

  async askWithin<Name extends Command>(timeoutMs: number, command: Name, ...args: Args<Name>): Reply<Name> {
    const reply = await this.process.ask(command, args, timeoutMs)
    if (!reply.ok) throw new Error(reply.error || 'failed')
    return reply as unknown as Reply<Name>
  }

  /** For what the work can do without: null instead of a failure. */
  attempt<Name extends Command>(command: Name, ...args: Args<Name>) {
    return this.askWithin(2000, command, ...args).catch(() => null)
  }

  async windows(): Promise<HelperWindow[]> {
    return (await this.ask('wins')).wins ?? []
  }

  async front(): Promise<HelperWindow | undefined> {
    return (await this.ask('fore').catch(() => null))?.win
  }

  async at({ x, y }: Point): Promise<HelperWindow | undefined> {
    return (await this.ask('at', x, y).catch(() => null))?.win
  }

  pointer(): Promise<Point | null> {
    return this.ask('cursor').catch(() => null)
  }

  stop(): Promise<void> {
    if (this.process.running) void this.attempt('release')
    return this.process.stop()
  }
}
