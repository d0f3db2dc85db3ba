import { type MessageBus, sessionBus } from 'dbus-native'

/** An object that another program offers on the bus, and which of its interfaces is meant. */
export interface Remote {
  service: string
  path: string
  interface: string
}

/** The session's message bus, through which programs and the desktop speak to each other. */
export class Bus {
  private constructor(readonly connection: MessageBus) {}

  /** Null in surroundings without a bus, as on a server. */
  static async open(address = process.env.DBUS_SESSION_BUS_ADDRESS): Promise<Bus | null> {
    if (!address) return null
    try {
      const connection = sessionBus({ busAddress: address, timeout: 5000, plainValues: true })
      connection.connection.on('error', () => {}) // calls fail then, each with its own error
      await connection.getId()
      return new Bus(connection)
    } catch {
      return null
    }
  }

  /** `signature` says how the arguments are sent, in the bus's own letters. */
  async call<T>(remote: Remote, member: string, signature = '', ...body: unknown[]): Promise<T> {
    const { service, path, interface: name } = remote
    return this.connection.invoke<T>({ destination: service, path, interface: name, member, signature, body })
  }

  async listen(remote: Remote, signal: string, fn: (...values: never[]) => void): Promise<void> {
    const { service, path, interface: name } = remote
    const heard = this.connection.mangle(path, name, signal)
    this.connection.signals.on(heard, values => fn(...(values as never[])))
    await this.connection.addMatch(
      `type='signal',sender='${service}',path='${path}',interface='${name}',member='${signal}'`,
    )
  }

  /** Whether a service runs, or will be started by the first call for it. */
  async offers(service: string): Promise<boolean> {
    if (await this.connection.nameHasOwner(service)) return true
    return (await this.connection.listActivatableNames()).includes(service)
  }

  close(): void {
    void this.connection.close()
  }
}
