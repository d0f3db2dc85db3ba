/*
 * Plays a video before and after processing in step, with one button and one slider for both. The
 * processed video is the clock: its metadata gives the duration, its time updates move the slider,
 * and its end pauses both. The original is muted and only follows, being set to the same moment
 * whenever playback starts or the slider moves. Whether the pair plays is kept in state that only
 * the play and pause functions change.
 */
import { type ReactNode, useRef, useState } from 'react'
import { formatMinutesSeconds } from '../../../shared/media/media-time'
import { translate } from '../../../shared/texts/translate'
import { IconButton } from '../../kit/IconButton'
import { PauseIcon, PlayIcon } from '../../kit/icons'
import { ipcClient } from '../../state'

/**
 * One ratio serves both panes, so they are equally large even if the original has another shape.
 */
interface ComparePlayerProps {
  /** Addresses. */
  before: string
  after: string
  /** Width by height. */
  ratio: number
}

/** A player that is so near to its end has ended. */
const endZone = 0.05

/** Two videos side by side that play as one. The processed one has the sound and leads. */
export function ComparePlayer({ before, after, ratio }: ComparePlayerProps): ReactNode {
  const original = useRef<HTMLVideoElement>(null)
  const result = useRef<HTMLVideoElement>(null)
  // Set by the functions below and not read from the videos, so the button shows a pause sign even
  // when one of them could not start.
  const [playing, setPlaying] = useState(false)
  const [time, setTime] = useState(0)
  // Stays 0 until the metadata of the processed video is there; until then the slider does
  // nothing.
  const [duration, setDuration] = useState(0)

  const seek = (seconds: number) => {
    if (!original.current || !result.current) return
    result.current.currentTime = seconds
    // The original may be shorter than the result. With an original of 10 seconds, seeking to 12
    // puts it at 9.95, just before its end, where it still has a picture. Before its metadata is
    // loaded its duration is NaN, which can't be assigned as a time, so the wanted time stands in
    // for it.
    original.current.currentTime = Math.min(seconds, Math.max(0, (original.current.duration || seconds) - endZone))
  }
  const pause = () => {
    original.current?.pause()
    result.current?.pause()
    setPlaying(false)
  }
  const play = () => {
    const { current } = result
    if (!current) return
    // At 7.96 of 8 seconds the video counts as ended, and playing starts over from 0. With an
    // unknown duration the comparison is false, and it plays from where it is.
    const ended = current.ended || current.currentTime > current.duration - endZone
    // Seeking even to the current time matters: it brings the original back in line if the two
    // have drifted apart.
    seek(ended ? 0 : current.currentTime)
    for (const video of [original, result]) video.current?.play().catch(() => {}) // one that can't start stands still
    setPlaying(true)
  }
  const toggle = playing ? pause : play
  // From 0 to 1, and 0 while the duration is unknown, which avoids dividing by it. The slider has
  // 1000 steps: 2 of 8 seconds is 0.25, or step 250.
  const share = duration ? time / duration : 0
  return (
    <div className="compare">
      <div className="compare-panes">
        <figure>
          <video
            ref={original}
            src={ipcClient.loadable(before)}
            style={{ aspectRatio: ratio }}
            preload="metadata"
            muted
            onClick={toggle}
          />
          <figcaption>{translate('处理前')}</figcaption>
        </figure>
        <figure>
          <video
            ref={result}
            src={ipcClient.loadable(after)}
            style={{ aspectRatio: ratio }}
            preload="metadata"
            onClick={toggle}
            onLoadedMetadata={event => setDuration(event.currentTarget.duration)}
            onTimeUpdate={event => setTime(event.currentTarget.currentTime)}
            onEnded={pause}
          />
          <figcaption>{translate('处理后')}</figcaption>
        </figure>
      </div>
      <div className="compare-bar">
        <IconButton size="sm" tip={translate(playing ? '暂停' : '播放')} onClick={toggle}>
          {playing ? <PauseIcon /> : <PlayIcon />}
        </IconButton>
        <input
          type="range"
          className="seek"
          aria-label={translate('进度')}
          min={0}
          max={1000}
          value={Math.round(share * 1000)}
          style={{ '--f': share }}
          onChange={event => duration && seek((event.target.valueAsNumber / 1000) * duration)}
        />
        <small className="num">
          {formatMinutesSeconds(time)} / {formatMinutesSeconds(duration)}
        </small>
      </div>
    </div>
  )
}
