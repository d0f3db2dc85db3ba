import type { LaidSlide } from '../../../../shared/slides/elements'
import { el, namespaces, schemas, wrap } from '../xml'

const transitions = {
  fade: '<p:transition spd="med"><p:fade/></p:transition>',
  push: '<p:transition spd="med"><p:push dir="u"/></p:transition>',
  // Programs that don't know it fade.
  morph: el(
    'mc:AlternateContent',
    { 'xmlns:mc': `${schemas}/markup-compatibility/2006` },
    el(
      'mc:Choice',
      { 'xmlns:p159': 'http://schemas.microsoft.com/office/powerpoint/2015/09/main', Requires: 'p159' },
      el(
        'p:transition',
        { 'xmlns:p14': namespaces.p14, spd: 'slow', 'p14:dur': 1000 },
        '<p159:morph option="byObject"/>',
      ),
    ),
    wrap('mc:Fallback', '<p:transition spd="slow"><p:fade/></p:transition>'),
  ),
}

export function writeTransition(name: LaidSlide['transition']): string {
  return name ? transitions[name] : ''
}
