/** The accents to choose from; the first stands in for an unknown one. Names are texts to translate. */
export const accentColors = [
  { id: 'terracotta', name: '陶土', light: '#C4633F', dark: '#D97A55' },
  { id: 'amber', name: '琥珀', light: '#B7791F', dark: '#D9A13F' },
  { id: 'jade', name: '青瓷', light: '#2E7D6B', dark: '#52AB92' },
  { id: 'indigo', name: '靛蓝', light: '#4E5AD2', dark: '#8089F0' },
  { id: 'violet', name: '藤紫', light: '#7A5BC4', dark: '#A68AEB' },
  { id: 'graphite', name: '石墨', light: '#3B3A36', dark: '#D8D5CC' },
] as const
