import { tellsHowToUse } from '../../../../shared/slides/usage-notes'

/** Much is said there. The cover of such notes is one as any other. */
const leastNotes = 300

/** Slides without those that tell people how to fill the template, with samples of its colours and logos: no talk looks so. */
export function withoutUsageNotes<Slide extends { xml: string }>(slides: Slide[]): Slide[] {
  return slides.filter(({ xml }) => {
    const lines = xml.split('</a:p>').map(line => (line.match(/(?<=<a:t>)[^<]+/g) ?? []).join(''))
    return lines.join('').length < leastNotes || !lines.some(line => tellsHowToUse(line))
  })
}
