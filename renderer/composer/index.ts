export { Composer } from './Composer'
export { captureScreenshot } from './screenshot/capture-screenshot'
