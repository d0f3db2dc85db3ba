import { userInputWatch } from '../calls/input'
import { said, unseenWindow, workMessages } from '../calls/messages'
import { answerSoFar, tell, tellStarted } from '../threads/answering'

/** Hears of the user's next own input. In between it leaves mouse and keyboard alone, as all input waits for it. */
let end: (() => void) | null = null
const begin = userInputWatch(() => {
  end?.()
  end = null
  tell('user')
})
const jobs = {
  watch(): void {
    end ??= begin()
  },
}
export type Watching = typeof jobs

const window = unseenWindow('Tavrin hands', ({ message }) => {
  if (message === said.asked) answerSoFar(jobs)
  return undefined
})
tellStarted(window)
workMessages()
