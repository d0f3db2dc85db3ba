import type { Layout } from '../context'
import { layoutCanvas } from './canvas'
import { layoutHtmlSlide } from './html-slide'

/** What the model has drawn over one of the template's own pages. The page itself is filled elsewhere. */
export const layoutOverPage: Layout<'design'> = ({ html, elements, title, footer }, context) => ({
  els: [
    ...(html ? layoutHtmlSlide({ layout: 'html', html, footer }, context).els : []),
    ...(elements ? layoutCanvas({ layout: 'canvas', elements, footer }, context).els : []),
  ],
  bare: !title,
})
