// Runs inside the page of a diagram, after the renderer's script: draws it and lets the user zoom.
/* global settings, mermaid */
;(async () => {
  const stage = document.getElementById('stage')
  const bar = document.getElementById('bar')
  const fitButton = document.getElementById('fit')
  const least = 0.2
  const most = 6
  let natural = { width: 1, height: 1 }
  let scale = 1

  function showFault(text) {
    bar.remove()
    const fault = document.createElement('div')
    fault.className = 'fault'
    fault.textContent = text
    stage.replaceChildren(fault)
  }

  function zoom(next) {
    const diagram = stage.querySelector('svg')
    scale = Math.min(most, Math.max(least, next))
    diagram.style.width = `${Math.round(natural.width * scale)}px`
    diagram.style.height = `${Math.round(natural.height * scale)}px`
    fitButton.textContent = `${Math.round(scale * 100)}%`
  }

  function showWhole() {
    const toWidth = Math.min((innerWidth - 56) / natural.width, 1.6)
    const whole = Math.min(toWidth, (innerHeight - 56) / natural.height)
    zoom(whole < 0.35 ? toWidth : whole) // a tall diagram is read from top to bottom
  }

  try {
    mermaid.initialize({
      startOnLoad: false,
      theme: settings.dark ? 'dark' : 'neutral',
      securityLevel: 'strict',
      fontFamily: 'system-ui, sans-serif',
      flowchart: { useMaxWidth: false },
      sequence: { useMaxWidth: false },
      gantt: { useMaxWidth: false },
    })
  } catch (error) {
    showFault(String(error))
    return
  }
  try {
    await mermaid.run({ querySelector: '.mermaid' })
  } catch (error) {
    showFault(`${settings.syntaxError}\n${error.message ?? error}`)
    return
  }

  const diagram = stage.querySelector('svg')
  const { width, height } = diagram.viewBox.baseVal ?? {}
  natural = width && height ? { width, height } : diagram.getBoundingClientRect()
  diagram.style.maxWidth = 'none'
  showWhole()

  document.getElementById('in').onclick = () => zoom(scale * 1.2)
  document.getElementById('out').onclick = () => zoom(scale / 1.2)
  fitButton.onclick = showWhole
  let timer
  addEventListener('resize', () => {
    clearTimeout(timer)
    timer = setTimeout(showWhole, 120)
  })
  addEventListener(
    'wheel',
    event => {
      if (!event.ctrlKey && !event.metaKey) return
      event.preventDefault()
      zoom(event.deltaY < 0 ? scale * 1.1 : scale / 1.1)
    },
    { passive: false },
  )
})()
