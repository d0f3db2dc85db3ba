/** Pictures over the window: to be looked at, and to be marked where a model shall change them. */

export { ImageMarkEditor } from './ImageMarkEditor'
export { ImageViewer } from './ImageViewer'
