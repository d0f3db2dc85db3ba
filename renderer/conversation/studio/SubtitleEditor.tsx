/*
 * Lists subtitle lines as text fields and keeps the typed text, the subtitle file and the chat in
 * agreement. Typing changes only local state; leaving a field writes all lines to the file, and
 * only after that succeeds are they stored in the chat's meta. The meta then comes back as props,
 * and the hook at the end tells this echo from a real change. Burning the lines into the video is
 * a message to the model, sent after a successful save.
 */
import { useEffect, useEffectEvent, useRef, useState } from 'react'
import type { ToolPart } from '../../../shared/chat/conversation'
import { translate } from '../../../shared/texts/translate'
import type { SubtitleCue, VideoToolMeta } from '../../../shared/tools/tool-cards'
import { saveFile } from '../../content/media/save-file'
import { joinFacts } from '../../content/texts/join-facts'
import { Button } from '../../kit/Button'
import { IconButton } from '../../kit/IconButton'
import { DownloadIcon, SubtitlesIcon } from '../../kit/icons'
import { ipcClient, patchVideoMeta, sendMessage, showToast } from '../../state'
import { cueTimeLabel } from './media-times'
import { useChat } from './use-chat'
import './studio.css'

/** The lines that were heard in a video, to be corrected. What is changed goes into the file once a line is left. */
export function SubtitleEditor({ part, meta }: { part: ToolPart; meta: VideoToolMeta }) {
  const { id, of, name, format } = meta
  // The text file goes first, since the source may be another kind of file.
  const file = meta.srt || meta.src || ''
  const { convId, busy } = useChat()
  const { cues, change, save } = useCues(meta.cues ?? [], async cues => {
    // A failed call counts like a refusal: the user gets a toast, and the hook keeps the lines as
    // unsaved.
    const saved = await ipcClient.saveSubs(file, cues).catch(() => false)
    // The file comes first, so the chat never holds lines that its file lacks.
    if (saved && convId !== null) patchVideoMeta(convId, part, { cues })
    if (!saved) showToast(translate('字幕没保存上'), 'error')
    return saved
  })
  const burnIn = async () => {
    // Clicking the button leaves the field first, which already starts a save. This one waits
    // behind it: if that went well there is nothing left to write, and if it failed the lines are
    // tried once more.
    if (!(await save()) || convId === null) return
    await sendMessage(translate('把字幕 {0} 烧进视频 {1}', id ?? '', of ?? ''), [], convId)
  }
  const letters = cues.reduce((sum, { text }) => sum + text.length, 0)
  return (
    <div className="result subs">
      <div className="subs-list">
        {cues.map((cue, i) => (
          <label key={i} className="cue">
            <span className="num">{cueTimeLabel(cue.start)}</span>
            <textarea
              rows={1}
              spellCheck={false}
              value={cue.text}
              onChange={event => change(i, event.target.value)}
              onBlur={save}
              onKeyDown={event => {
                // Enter finishes a line and Shift+Enter breaks it. While an input method is
                // composing, Enter only confirms the characters.
                if (event.key !== 'Enter' || event.shiftKey || event.nativeEvent.isComposing) return
                // Without this the Enter would also put a line break into the text.
                event.preventDefault()
                // Leaving the field is what saves, through its blur handler.
                event.currentTarget.blur()
              }}
            />
          </label>
        ))}
      </div>
      <div className="result-bar">
        <span className="ell num">{joinFacts(translate('{0} 条 · {1} 字', cues.length, letters), format)}</span>
        {of && (
          <Button
            variant="ghost"
            size="sm"
            disabled={busy}
            data-tip={translate('改好后，让模型把字幕加到视频上')}
            onClick={burnIn}
          >
            <SubtitlesIcon />
            {translate('烧进视频')}
          </Button>
        )}
        <IconButton size="sm" tip={translate('另存为 SRT')} onClick={() => saveFile(file, name)}>
          <DownloadIcon />
        </IconButton>
      </div>
    </div>
  )
}

/**
 * The lines as the user edits them. They count as saved only when `write` says so; saves never overtake each other.
 */
function useCues(given: SubtitleCue[], write: (cues: SubtitleCue[]) => Promise<boolean>) {
  const [cues, setCues] = useState(given)
  // The lines as last written, or as being written right now, in a form that compares by content.
  const saved = useRef(JSON.stringify(given))
  // The end of the queue of saves. The write function must answer false and not reject, since a
  // rejected promise here would skip each later save.
  const saving = useRef(Promise.resolve(true))

  const [seen, setSeen] = useState(given)
  // Compared by identity, so the caller has to pass the same array until the lines change. Setting
  // state while rendering makes React draw again at once, without showing the old lines first.
  if (given !== seen) {
    setSeen(given)
    // Equal content is the echo of our own save and leaves the fields alone. Anything else came
    // from outside and replaces them.
    if (JSON.stringify(given) !== saved.current) {
      saved.current = JSON.stringify(given)
      setCues(given)
    }
  }
  const save = () => {
    // The lines are fixed at the time of the call; what is typed while the save waits its turn
    // belongs to the next one.
    const text = JSON.stringify(cues)
    saving.current = saving.current.then(async () => {
      const before = saved.current
      // Checked only when its turn comes, so two saves of the same lines write once.
      if (text === before) return true
      saved.current = text // first: the chat hands these lines back, and they must not replace what is typed meanwhile
      if (await write(cues)) return true
      // The lines count as unsaved again, so the next save tries them anew.
      saved.current = before
      return false
    })
    return saving.current
  }
  // A line that is still being typed when the chat is left is not lost.
  const saveAtEnd = useEffectEvent(save)
  // The cleanup runs only when the editor goes away, and the effect event then sees the latest
  // lines, not those of the first render.
  useEffect(() => () => void saveAtEnd(), [])

  // Only the text is replaced; the times of the line stay.
  const change = (i: number, text: string) => setCues(cues.map((cue, at) => (at === i ? { ...cue, text } : cue)))
  return { cues, change, save }
}
