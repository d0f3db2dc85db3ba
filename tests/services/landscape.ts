/** The one thing that the practice model can paint: a lake between hills, with other hills and light for each number. */

interface Light {
  /** From the top down to the water. */
  sky: [string, string, string]
  sun: string
  /** From far to near. */
  hills: [string, string, string]
  /**
   * Also colours the pines and the boat.
   */
  shore: string
}

/**
 * Chosen by the picture's number modulo the length: 0, 3 and 6 share the first light, but their
 * hills differ because those come from the seed.
 */
const lights: Light[] = [
  {
    sky: ['#7fa9b8', '#e6dcc3', '#fbe3b4'],
    sun: '#fffdf2',
    hills: ['#a9b9b4', '#6f9396', '#3f666e'],
    shore: '#1c3a42',
  },
  {
    sky: ['#454a7c', '#d98a7c', '#fbd596'],
    sun: '#fff3d2',
    hills: ['#b9787f', '#7c5573', '#4a3a5c'],
    shore: '#221c33',
  },
  {
    sky: ['#101c3a', '#2b4a72', '#7fa0b4'],
    sun: '#f4f1de',
    hills: ['#4a6c8e', '#2f4c70', '#1c3250'],
    shore: '#0a1424',
  },
]

const width = 1600
const height = 900
const waterLine = 590

/** As SVG. Other shapes than 16:9 are cut from its middle. */
export function landscape(number: number, size: { width: number; height: number }): string {
  const { sky, sun, hills, shore } = lights[number % lights.length] as Light
  // One stream feeds the sun, the ridges, the ripples and the pines in that order, so an added or
  // moved draw changes whatever is drawn after it.
  const random = seeded(number)
  // From 700 to 940, so a square cut, which shows x from 350 to 1250, still holds the sun.
  const sunX = 700 + 240 * random()
  const ridges = hills.map(
    (colour, i) => `
      <linearGradient id="mist${i}" x2="0" y2="1"><stop offset=".25" stop-color="${colour}"/><stop offset="1" stop-color="${i < 2 ? sky[2] : hills[1]}"/></linearGradient>
      <path d="${ridge(random, 330 - 80 * i, 0.42 - 0.2 * i, sunX)}" fill="url(#mist${i})"/>`,
  )
  // The land is drawn once and used again as its reflection, flipped and pressed to 62% of its
  // height. The shift of 1.62 water lines keeps the shore in place: 590 goes to -365.8 + 955.8 =
  // 590.
  return `<svg xmlns="http://www.w3.org/2000/svg" width="${size.width}" height="${size.height}" viewBox="0 0 ${width} ${height}" preserveAspectRatio="xMidYMid slice">
    <linearGradient id="sky" x2="0" y2="1"><stop stop-color="${sky[0]}"/><stop offset=".55" stop-color="${sky[1]}"/><stop offset=".85" stop-color="${sky[2]}"/></linearGradient>
    <radialGradient id="glow"><stop stop-color="${sun}" stop-opacity=".7"/><stop offset=".45" stop-color="${sun}" stop-opacity=".22"/><stop offset="1" stop-color="${sun}" stop-opacity="0"/></radialGradient>
    <linearGradient id="water" x2="0" y2="1"><stop stop-color="${sky[2]}" stop-opacity=".3"/><stop offset="1" stop-color="${sky[0]}" stop-opacity=".85"/></linearGradient>
    <g id="land">
      <rect width="${width}" height="${waterLine + 1}" fill="url(#sky)"/>
      <circle cx="${sunX}" cy="385" r="380" fill="url(#glow)"/><circle cx="${sunX}" cy="385" r="54" fill="${sun}"/>
      ${ridges.join('')}
    </g>
    <use href="#land" transform="matrix(1 0 0 -.62 0 ${waterLine * 1.62})"/>
    <rect y="${waterLine}" width="${width}" height="${height - waterLine}" fill="url(#water)"/>
    <g fill="${sun}">${ripples(random, sunX)}</g>
    <g fill="${shore}">
      <path d="M0 770q220 6 400 70t250 60H0zM1600 812q-200 14-380 88h380z"/>
      ${[40, 105, 160, 235, 290, 350, 1475, 1545].map(x => pine(x, 250 + 110 * random() - (x < 800 ? x : 1800 - x) * 0.45)).join('')}
      <path transform="translate(${sunX + 170} 700)" d="M-46 0q46 9 92 0-10 15-46 15T-46 0zM-8 5q0-22 7-22t7 22zM-13-20l12-8 12 8z"/>
    </g>
  </svg>`
}

/** Hills up to `peak` high, which sink to the share `valley` of that where the sun stands. */
function ridge(random: () => number, peak: number, valley: number, sunX: number): string {
  const waves = [1, 2.3, 5.1, 11, 23].map(count => ({ count, shift: 7 * random() }))
  const points = Array.from({ length: width / 10 + 1 }, (_, i) => {
    const x = 10 * i
    // Faster waves count for less. The absolute sine has a sharp corner at each zero, which gives
    // pointed crests instead of round swells.
    const rough = waves.reduce(
      (sum, { count, shift }) => sum - Math.abs(Math.sin((x / 400) * count + shift)) / count,
      1,
    )
    // Equals `valley` right at the sun and nears 1 far from it. With a valley of 0.42, a point 480
    // units away gets 0.42 + 0.58 × 0.63, about 0.79.
    const rise = valley + (1 - valley) * (1 - Math.exp(-(((x - sunX) / 480) ** 2)))
    return `${x} ${(waterLine - peak * rise * (1 + 0.28 * rough)).toFixed(1)}`
  })
  return `M0 ${waterLine + 1}L${points.join(' ')}V${waterLine + 1}z`
}

/**
 * A path of light below the sun: further down, the streaks scatter wider and fade, from opacity
 * 0.75 to 0.09.
 */
function ripples(random: () => number, sunX: number): string {
  return Array.from({ length: 34 }, (_, i) => {
    const x = sunX + (random() - 0.5) * (50 + 7 * i)
    return `<ellipse cx="${x}" cy="${waterLine + 14 + 8 * i}" rx="${24 + random() * (30 + 2 * i)}" ry="1.7" opacity="${0.75 - i / 50}"/>`
  }).join('')
}

/**
 * Eight boughs widen downwards and overlap, as each hangs 0.2 of the height but starts only 0.09
 * below the last. The trunk runs on to the picture's lower edge.
 */
function pine(x: number, tall: number): string {
  const top = 850 - tall
  const boughs = Array.from({ length: 8 }, (_, i) => {
    const half = tall * (0.045 + 0.02 * i)
    const drop = tall * 0.2
    return `M${x} ${top + i * tall * 0.09}q${half * 0.3} ${drop * 0.7} ${half} ${drop}h${-2 * half}q${half * 0.7} ${-drop * 0.3} ${half} ${-drop}z`
  })
  return `<path d="${boughs.join('')}M${x - 4} ${top + tall / 2}h8V${height}h-8z"/>`
}

/** The same number gives the same picture. */
function seeded(number: number): () => number {
  // The added constant keeps the state off zero for number 0; from zero the generator would never
  // get away. Products stay below 2^53, so the remainders are exact.
  let state = 7919 * number + 104_729
  return () => {
    state = (state * 48_271) % 2_147_483_647
    return state / 2_147_483_647
  }
}
