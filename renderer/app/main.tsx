import '../kit/base.css' // first, so that every other sheet can build on it
import { startRenderer } from '../state'

void startRenderer(() => null)
