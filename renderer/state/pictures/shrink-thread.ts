/*
 * The worker's side of shrinkInThread: answers with what shrinkPicture makes of the file.
 */
import { answerPage } from '../../kit/threads'
import { shrinkPicture } from './shrink-picture'

answerPage(shrinkPicture, ({ bytes }) => [bytes.buffer])
