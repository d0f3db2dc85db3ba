import '../kit/styles/base.css' // first, so that every other sheet can build on it
import { startRenderer } from '../state'
import { App } from './App'

void startRenderer(() => <App />)
