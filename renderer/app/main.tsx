import { startRenderer } from '../state'

void startRenderer(() => null)
