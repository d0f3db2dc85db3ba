/** What the thread runs that reads subtitle files. */
import { workOn } from '../../shell/work-on'
import { readSubtitles } from './read-subtitles'

const works = { readSubtitles }

export type SubtitleWorks = typeof works

workOn(works)
