import '../kit/styles/base.css' // first, so that every other sheet can build on it
import { copySelection } from '../content/markdown/copy-selection'
import { keepToFirstPress } from '../kit/one-press'
import { startRenderer } from '../state'
import { App } from './App'

document.addEventListener('copy', copySelection)
keepToFirstPress()
void startRenderer(() => <App />)
