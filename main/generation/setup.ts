/*
 * Wires the generating of pictures and videos into the program. It builds one workshop, which the
 * background jobs' callback, the page's requests and the clean-up after deleted conversations
 * share. The code that follows or remakes a job is loaded only when it is first called for.
 */
import { join } from 'node:path'
import { setTimeout } from 'node:timers/promises'
import { generationNews, generationRequests } from '../../shared/channels/generation'
import { attachmentsIn } from '../../shared/chat/stored-files'
import { answerRequests, type Program, tellPages } from '../shell'
import { BackgroundGenJobs } from './jobs/background-jobs'
import { JobSlots } from './jobs/job-slots'
import { RecentInputs } from './jobs/recent-inputs'
import { OwedPictures } from './pictures/owed-pictures'
import type { Workshop } from './services'

/** Goes on with the jobs that an earlier run has left at their services. */
export function setup(
  program: Program,
  pause: Workshop['pause'] = (ms, signal) => setTimeout(ms, undefined, { signal }),
): Workshop {
  const { platform, settings, attachments, usage } = program
  const background = new BackgroundGenJobs(join(program.dataDir, 'jobs.json'), {
    announce: event => tellPages(platform.channels, generationNews.onGenBg, event),
    // Files that a job leaves are noted under its conversation; `discard` below deletes the
    // attachments that the same kind of address names.
    keep: (convId, src) => program.madeFiles.note(convId, attachmentsIn(src)),
    discard(src) {
      for (const name of attachmentsIn(src)) attachments.deleteAttachment(name)
    },
  })
  const workshop = {
    platform,
    settings,
    attachments,
    usage,
    background,
    pause,
    slots: new JobSlots(),
    recent: new RecentInputs(),
    owed: new OwedPictures(join(program.dataDir, 'owed-pictures.json')),
  }
  // Started only after `workshop` is complete: the callback hands it on, and a call before its
  // declaration had run would throw.
  background.start(async (ticket, slot) =>
    (await import('./videos/follow-ticket')).followTicket(workshop, { ticket }, slot),
  )

  answerRequests(platform.channels, generationRequests, {
    genBgList: () => background.list(),
    genBgAck(_, key, dropped) {
      background.ack(key, dropped)
      return true
    },
    genBgStop: (_, key) => background.stop(key),
    genBgAbandon: (_, convId, answers) => background.abandon(convId, answers),
    // Answers only when the remake is over; an error in it rejects the page's request.
    async genRetry(_, request) {
      await (await import('./remake')).remakeGenSlot(workshop, request)
      return true
    },
  })
  program.work.add({ running: () => background.pending() })
  // Background jobs and owed pictures are kept apart, so each has to drop the conversation.
  program.conversations.onDelete(id => {
    background.dropConv(id)
    workshop.owed.dropConv(id)
  })
  platform.app.on('quitting', () => background.flush())
  return workshop
}
