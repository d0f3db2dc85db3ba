/**
 * Measures letters. Once a picture in SVG has been read, the browser takes the screen for a coarse one until it draws
 * again, and rounds the heights of typefaces that it first meets then in another way, for good. Not so in this precision.
 */
export const pen = document.createElement('canvas').getContext('2d')
if (pen) pen.textRendering = 'geometricPrecision'
