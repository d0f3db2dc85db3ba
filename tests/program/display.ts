import { TestSession } from '../../desktop/linux/session.fixture'

/** A screen of our own with a window manager, so that real windows open without disturbing anybody. */
export interface Display {
  name: string
  close(): Promise<void>
}

export async function openDisplay(): Promise<Display> {
  delete process.env.WAYLAND_DISPLAY // what we start would take the developer's desktop for its own
  const session = new TestSession()
  const name = await session.startDisplay('1600x1000x24')
  await session.startWindowManager()
  return { name, close: () => session.close() }
}
