/*
 * Shows the model what it has generated and limits how often it may make it again. SelfCheck keeps
 * the count of redos and words the rule twice, for the tool's description and for the end of a
 * result. pictureLookParts and videoLookParts build the message parts with the pictures, the
 * frames and the words spoken. The count lives in the instance, so calls that share a limit must
 * share one, and instruction has to come after takeRedo to name the right number.
 */
import type { VideoFacts } from '../../../shared/media/media-item'
import type { ContentPart } from '../../../shared/models/provider-messages'
import { textPart } from '../../../shared/models/provider-messages'
import type { PowerLimits } from '../../../shared/settings/power'
import { translate } from '../../../shared/texts/translate'
import type { ToolResult } from '../../../shared/tools/tool'
import { failedCall } from '../../../shared/tools/tool-failure'
import { attachmentToPicturePart } from '../../chat'
import type { Workshop } from '../services'

/**
 * The keys are also the kinds a SelfCheck can have, and takeRedo puts them into its message as
 * they stand.
 */
const subjects = {
  picture: {
    tool: 'generate_image',
    made: 'the pictures it made',
    shown: (count: number) => (count === 1 ? 'the picture' : `the ${count} pictures`),
    faults: 'garbled or misspelled text, malformed hands or faces',
  },
  video: {
    tool: 'generate_video',
    made: 'the video it made (frames spread over it, its length and size, what is said in it)',
    shown: (count: number) =>
      count === 1
        ? 'the video (frames spread over it, and what is said in it)'
        : `the ${count} videos (frames, and what is said in them)`,
    faults: 'malformed bodies or faces, garbled text',
  },
}

/** The model is shown what it has made, and may make it again a few times in a turn. One for each kind of medium. */
export class SelfCheck {
  /**
   * Stays as it was set, while left goes down. Here 0 means that redos were not on offer; left at
   * 0 with redos above it means they are used up, and the texts differ.
   */
  readonly redos: number
  private left: number

  /** Null where the power mode doesn't let the model look. */
  static of(kind: keyof typeof subjects, power: PowerLimits | undefined): SelfCheck | null {
    return power?.see ? new SelfCheck(kind, power.check) : null
  }

  private constructor(
    private readonly kind: keyof typeof subjects,
    allowed = 0,
  ) {
    // Rounded and kept from going below zero: 1.6 gives 2 redos, -1 gives none.
    this.redos = this.left = Math.max(0, Math.round(allowed))
  }

  /** For the end of the tool's description. */
  note(): string {
    const look = ` After it returns you are shown ${subjects[this.kind].made}: look before you answer.`
    if (this.redos === 0) return look
    const times = this.redos === 1 ? '1 time' : `${this.redos} times`
    return `${look} If one is clearly wrong, you may make it again with a corrected prompt and redo: true — at most ${times} per request.`
  }

  /** Counts a redo. Answers the call's result when there is none left. */
  takeRedo(): ToolResult | null {
    // Where no redos are on offer, the flag is ignored and the call goes ahead as an ordinary one.
    if (this.redos === 0) return null
    if (this.left > 0) {
      this.left--
      return null
    }
    return failedCall(
      `Not made: no redos are left for this request. Tell the user plainly what is still wrong with the ${this.kind} instead.`,
      translate('自检重做的次数用完了'),
    )
  }

  /** For the end of a result after which so many are shown. */
  instruction(count: number): string {
    const { tool, shown, faults } = subjects[this.kind]
    const start = ` You are shown ${shown(count)} after the tool results`
    const look = `look at ${count === 1 ? 'it' : 'them'} before you answer.`
    if (this.redos === 0) return `${start} — ${look}`
    // With 2 redos, the first result still names 2, the result of the first redo names 1, and that
    // of the second comes here.
    if (this.left === 0) {
      return `${start}. No redos are left for this request: if something is still clearly wrong, tell the user plainly.`
    }
    return `${start}: ${look} If one is clearly wrong — ${faults}, the wrong shape, or it misses what was asked — say what is wrong in one short sentence, then call ${tool} again with a corrected prompt and redo: true (redos left for this request: ${this.left}). Matters of taste aren't worth a redo.`
  }
}

export async function pictureLookParts(workshop: Workshop, srcs: string[]): Promise<ContentPart[]> {
  // Four pictures are prepared with a side of 1568, five with 768.
  const pictures = await picturesAt(workshop, srcs, srcs.length > 4 ? 768 : 1568)
  const what =
    pictures.length === 1
      ? 'picture generate_image just made'
      : `${pictures.length} pictures generate_image just made, in order`
  // Pictures that couldn't be read are already gone, so the heading counts what is really shown.
  // With none left, the heading goes too.
  return pictures.length > 0 ? [textPart(`The ${what}:`), ...pictures] : []
}

export async function videoLookParts(workshop: Workshop, videos: VideoFacts[]): Promise<ContentPart[]> {
  const isOne = videos.length === 1
  const parts = [
    textPart(
      `The ${isOne ? 'video' : `${videos.length} videos`} generate_video just made, as Tavrin sees and hears ${isOne ? 'it' : 'them'}:`,
    ),
  ]
  // Taken one after another, so that each video's label, frames and sound stay together in the
  // message.
  for (const [i, facts] of videos.entries()) {
    const frames = await picturesAt(workshop, facts.frames, 768)
    // Without a readable frame the line ends in a full stop, and the facts and the sound are still
    // told.
    const shown = frames.length > 0 ? ` — ${frames.length} frames spread over it, in order:` : '.'
    const label = isOne ? 'The video' : `Video ${i + 1}`
    parts.push(
      textPart(`${label}: ${facts.duration} s, ${facts.w}×${facts.h}${shown}`),
      ...frames,
      textPart(describeVideoSound(facts)),
    )
  }
  return parts
}

/**
 * The order of the tests matters. An empty transcript means that nobody speaks only once a missing
 * sound track and the reasons for not listening are ruled out.
 */
function describeVideoSound({ audio, unheard, transcript, heardSec }: VideoFacts): string {
  if (audio === false) return 'No sound.'
  if (unheard === 'model')
    return 'It has sound, but there is no offline speech model on this computer to turn it into words.'
  if (unheard === 'long') return 'Too long to listen to: its sound is not described.'
  if (unheard) return 'It has sound; turning it into words failed.'
  if (!transcript) return 'It has sound, but nobody speaks (only music or noise, or silence).'
  // heardSec is set when just the beginning was listened to: 600 gives "its first 10 minutes".
  const start = heardSec ? ` (its first ${Math.round(heardSec / 60)} minutes)` : ''
  return `What is said in it${start}: "${transcript.slice(0, 4000)}"`
}

async function picturesAt(workshop: Workshop, srcs: string[], side: number): Promise<ContentPart[]> {
  // A picture that fails becomes null and is filtered out, so it doesn't cost the others.
  // Promise.all keeps the order of srcs, on which the words "in order" rely.
  const parts = await Promise.all(srcs.map(src => attachmentToPicturePart(src, workshop, side).catch(() => null)))
  return parts.filter(part => part !== null)
}
