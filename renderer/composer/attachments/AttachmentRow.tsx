/*
 * Lays out the chips of the message being written and pairs each with the name the text can use
 * for it, if it has one. Presses on a chip go to removeAttachment or back to the parent. A second,
 * separate list announces files that have become ready to screen readers.
 */
import { translate } from '../../../shared/texts/translate'
import { mediaMentionLabel } from '../../content/mentions/mention-words'
import { Collapse } from '../../kit/motion/Collapse'
import type { MentionItem } from '../typed/mentions'
import { AttachmentChip } from './AttachmentChip'
import { type PendingAttachment, removeAttachment } from './attachments'

interface AttachmentRowProps {
  chips: PendingAttachment[]
  /** The attachments that the text can name. */
  media: MentionItem[]
  onRefer(item: MentionItem): void
}

/** What goes along with the message: first the pictures, as in the message itself. */
export function AttachmentRow({ chips, media, onRefer }: AttachmentRowProps) {
  // The row closes once each of its chips is leaving, so it folds while the last one still fades.
  return (
    <>
      <Collapse open={chips.some(chip => !chip.leaving)}>
        <div className="composer-chips">
          {[...chips.filter(isPicture), ...chips.filter(chip => !isPicture(chip))].map(chip => {
            // Compared by identity, so media has to hold the very objects of chips. A chip without
            // an entry gets no number, and its removal leaves the text alone.
            const item = media.find(entry => entry.chip === chip)
            return (
              <AttachmentChip
                key={chip.id}
                chip={chip}
                label={item && mediaMentionLabel(item)}
                onRemove={() => removeAttachment(chip.id, item !== undefined)}
                onRefer={() => item && onRefer(item)}
              />
            )
          })}
        </div>
      </Collapse>
      <div className="only-spoken" role="log">
        {chips.map(
          ({ id, name, status, leaving }) =>
            status === 'ready' && !leaving && <p key={id}>{translate('已添加「{0}」', name)}</p>,
        )}
      </div>
    </>
  )
}

function isPicture({ kind }: PendingAttachment): boolean {
  return kind === 'image' || kind === 'video'
}
