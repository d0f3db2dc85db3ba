/*
 * Maps the names of preset shapes to functions that write their silhouette as SVG path text for a
 * given width and height. Shapes with straight sides are mostly lists of corners as shares of the
 * box, while those with curves put their arcs together themselves. Inner lines, such as the edges
 * of a cube, are not part of these outlines.
 */
import { drawnIn, ellipse, type Outline, pathText, polygon, rounded } from './outline'

const can =
  (usual: number): Outline =>
  ({ w, h, cut }) => {
    // Half the height of the lid's ellipse. It is at most h / 2, so the sides never run upwards. A
    // box of 200 by 100 with 25000 gives 12.5.
    const r = Math.min(cut(usual), h) / 2
    return pathText('M', 0, r, 'A', w / 2, r, '0 0 1', w, r, 'V', h - r, 'A', w / 2, r, '0 0 1', 0, h - r, 'Z')
  }

/** Boxes with other sides than straight ones: of flow charts, and those that resemble them. */
export const flowChartOutlines: Record<string, Outline> = {
  can: can(25000),
  flowChartMagneticDisk: can(33333),
  flowChartOr: ellipse,
  flowChartSummingJunction: ellipse,
  flowChartTerminator: ({ w, h }) => {
    const [rx, ry] = [w * 0.161, h / 2]
    return pathText('M', rx, 0, 'H', w - rx, 'A', rx, ry, '0 0 1', w - rx, h, 'H', rx, 'A', rx, ry, '0 0 1', rx, 0, 'Z')
  },
  flowChartDelay: ({ w, h }) => pathText('M 0 0 H', w / 2, 'A', w / 2, h / 2, '0 0 1', w / 2, h, 'H 0 Z'),
  flowChartDisplay: ({ w, h }) => {
    const [x, y] = [w / 6, h / 2]
    return pathText('M', 0, y, 'L', x, 0, 'H', w - x, 'A', x, y, '0 0 1', w - x, h, 'H', x, 'Z')
  },
  // Both arcs have the same radii. On the right the sweep flag 0 bends the side inwards by a sixth
  // of the width, and on the left 1 lets it bulge out to the edge.
  flowChartOnlineStorage: ({ w, h }) => {
    const [x, y] = [w / 6, h / 2]
    return pathText('M', x, 0, 'H', w, 'A', x, y, '0 0 0', w, h, 'H', x, 'A', x, y, '0 0 1', x, 0, 'Z')
  },
  flowChartInputOutput: drawnIn(1, 0.2, 0, 1, 0, 0.8, 1, 0, 1),
  flowChartPreparation: drawnIn(1, 0.2, 0, 0.8, 0, 1, 0.5, 0.8, 1, 0.2, 1, 0, 0.5),
  flowChartManualInput: drawnIn(1, 0, 0.2, 1, 0, 1, 1, 0, 1),
  flowChartManualOperation: drawnIn(1, 0, 0, 1, 0, 0.8, 1, 0.2, 1),
  flowChartOffpageConnector: drawnIn(1, 0, 0, 1, 0, 1, 0.8, 0.5, 1, 0, 0.8),
  flowChartPunchedCard: drawnIn(1, 0.2, 0, 1, 0, 1, 1, 0, 1, 0, 0.2),
  flowChartExtract: drawnIn(1, 0.5, 0, 1, 1, 0, 1),
  flowChartMerge: drawnIn(1, 0, 0, 1, 0, 0.5, 1),
  flowChartSort: drawnIn(1, 0.5, 0, 1, 0.5, 0.5, 1, 0, 0.5),
  flowChartCollate: drawnIn(1, 0, 0, 1, 0, 0, 1, 1, 1),
  heptagon: drawnIn(1, 0.5, 0, 0.901, 0.198, 1, 0.643, 0.723, 1, 0.277, 1, 0, 0.643, 0.099, 0.198),
  decagon: drawnIn(
    1,
    ...[0, 0.5, 0.095, 0.191, 0.345, 0, 0.655, 0, 0.905, 0.191],
    ...[1, 0.5, 0.905, 0.809, 0.655, 1, 0.345, 1, 0.095, 0.809],
  ),
  dodecagon: drawnIn(
    1,
    ...[0, 0.366, 0.134, 0.134, 0.366, 0, 0.634, 0, 0.866, 0.134, 1, 0.366],
    ...[1, 0.634, 0.866, 0.866, 0.634, 1, 0.366, 1, 0.134, 0.866, 0, 0.634],
  ),
  // The sweep flag 0 turns the round corners inwards.
  plaque: measures => {
    const r = measures.cut(16667)
    return rounded(measures, [r, r, r, r], '0 0 0')
  },
  cube: ({ w, h, cut }) => {
    const r = cut(25000)
    return polygon(0, r, r, 0, w, 0, w, h - r, w - r, h, 0, h)
  },
  foldedCorner: ({ w, h, cut }) => {
    const r = cut(16667)
    return polygon(0, 0, w, 0, w, h - r, w - r, h, 0, h)
  },
  // A quarter of an ellipse whose middle is the bottom right corner.
  pieWedge: ({ w, h }) => pathText('M', 0, h, 'A', w, h, '0 0 1', w, 0, 'V', h, 'Z'),
}
