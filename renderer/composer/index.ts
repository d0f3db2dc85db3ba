export { Composer } from './Composer'
export { changeDraft, draftOf, useDraft, wholeText } from './drafts'
export { captureScreenshot } from './screenshot/capture-screenshot'
