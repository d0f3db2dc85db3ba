export { Composer } from './Composer'
export { changeDraft, draftOf, useDraft, wholeText } from './drafts'
export { useTypedText } from './field/typed-text'
export { captureScreenshot } from './screenshot/capture-screenshot'
