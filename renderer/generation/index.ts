/*
 * Gives out the generation cards, with the two larger views behind dynamic imports so that their
 * modules load when first needed.
 */
import { onFirstUse } from '../kit/on-first-use'

export { generationCards } from './cards'

export const MediaGenCard = onFirstUse(() => import('./gallery/MediaGenCard'), 'MediaGenCard')
export const VideoAskCard = onFirstUse(() => import('./VideoAskCard'), 'VideoAskCard')
