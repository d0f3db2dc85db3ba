/** Pictures over the window: to be looked at, and to be marked where a model shall change them. */

import { onFirstUse } from '../kit/on-first-use'

export const ImageMarkEditor = onFirstUse(() => import('./ImageMarkEditor'), 'ImageMarkEditor')
export const ImageViewer = onFirstUse(() => import('./ImageViewer'), 'ImageViewer')
