/** Colours that models call by their names on web pages. */
export const namedColors: Record<string, string> = {
  ...{ white: '#FFFFFF', black: '#000000', red: '#FF0000', darkred: '#8B0000', crimson: '#DC143C' },
  ...{ maroon: '#800000', tomato: '#FF6347', coral: '#FF7F50', salmon: '#FA8072', lightcoral: '#F08080' },
  ...{ blue: '#0000FF', darkblue: '#00008B', navy: '#000080', royalblue: '#4169E1', steelblue: '#4682B4' },
  ...{ skyblue: '#87CEEB', lightblue: '#ADD8E6', lightskyblue: '#87CEFA', lightcyan: '#E0FFFF', aliceblue: '#F0F8FF' },
  ...{ cyan: '#00FFFF', turquoise: '#40E0D0', green: '#008000', darkgreen: '#006400', seagreen: '#2E8B57' },
  ...{ lime: '#00FF00', limegreen: '#32CD32', lightgreen: '#90EE90', palegreen: '#98FB98', honeydew: '#F0FFF0' },
  ...{ olive: '#808000', teal: '#008080', orange: '#FFA500', darkorange: '#FF8C00', gold: '#FFD700' },
  ...{ yellow: '#FFFF00', lightyellow: '#FFFFE0', khaki: '#F0E68C', lemonchiffon: '#FFFACD', purple: '#800080' },
  ...{ indigo: '#4B0082', violet: '#EE82EE', magenta: '#FF00FF', lavender: '#E6E6FA', plum: '#DDA0DD' },
  ...{ pink: '#FFC0CB', hotpink: '#FF69B4', lightpink: '#FFB6C1', mistyrose: '#FFE4E1', brown: '#A52A2A' },
  ...{ chocolate: '#D2691E', tan: '#D2B48C', wheat: '#F5DEB3', gray: '#808080', grey: '#808080' },
  ...{ darkgray: '#A9A9A9', darkgrey: '#A9A9A9', dimgray: '#696969', dimgrey: '#696969', lightgray: '#D3D3D3' },
  ...{ lightgrey: '#D3D3D3', silver: '#C0C0C0', gainsboro: '#DCDCDC', whitesmoke: '#F5F5F5', beige: '#F5F5DC' },
  ...{ ivory: '#FFFFF0' },
}
