// Runs inside the page of a diagram, after the renderer's script: draws it and lets the user zoom.
/* global settings, mermaid */
;(async () => {
  const stage = document.getElementById('stage')
  const bar = document.getElementById('bar')
  const fitButton = document.getElementById('fit')
  const least = 0.2
  const most = 6
  // The size at scale 1, which zoom multiplies. It holds a placeholder until the diagram is drawn
  // and measured.
  let natural = { width: 1, height: 1 }
  let scale = 1

  function showFault(text) {
    // The zoom buttons get their handlers only after a successful drawing, so with a fault the bar
    // would be dead.
    bar.remove()
    const fault = document.createElement('div')
    fault.className = 'fault'
    // Set as text, so markup quoted in an error message is shown and not parsed.
    fault.textContent = text
    stage.replaceChildren(fault)
  }

  // Sizes are worked out from natural each time, so rounding does not add up over many steps. The
  // limits apply first: from 5.5, one press of the plus button asks for 6.6 and gets 6, shown as
  // 600%.
  function zoom(next) {
    const diagram = stage.querySelector('svg')
    scale = Math.min(most, Math.max(least, next))
    diagram.style.width = `${Math.round(natural.width * scale)}px`
    diagram.style.height = `${Math.round(natural.height * scale)}px`
    fitButton.textContent = `${Math.round(scale * 100)}%`
  }

  // In a window of 856 by 656, a diagram of 400 by 3000 could fill the width at 2, capped to 1.6,
  // but would fit whole only at 0.2. That is below 0.35, so it is shown at 1.6 and scrolled.
  function showWhole() {
    const toWidth = Math.min((innerWidth - 56) / natural.width, 1.6)
    const whole = Math.min(toWidth, (innerHeight - 56) / natural.height)
    zoom(whole < 0.35 ? toWidth : whole) // a tall diagram is read from top to bottom
  }

  /** The paper and ink of the window around it. */
  const colors = (fill, edge, line, text, ground) => ({
    mainBkg: fill,
    nodeBorder: edge,
    primaryColor: fill,
    primaryBorderColor: edge,
    primaryTextColor: text,
    lineColor: line,
    arrowheadColor: line,
    textColor: text,
    nodeTextColor: text,
    edgeLabelBackground: ground,
    clusterBkg: ground,
    clusterBorder: edge,
    actorBkg: fill,
    actorBorder: edge,
    actorTextColor: text,
    signalColor: line,
    signalTextColor: text,
    noteBkgColor: fill,
    noteBorderColor: edge,
    noteTextColor: text,
    xyChart: { plotColorPalette: '#c4633f, #2f7fb8, #6d5bd0, #8a6b4a' }, // the theme's own are hardly to be seen
  })

  try {
    mermaid.initialize({
      startOnLoad: false,
      theme: settings.dark ? 'dark' : 'neutral',
      themeVariables: settings.dark
        ? colors('#34322e', '#86837a', '#a8a499', '#eceae3', '#262624')
        : colors('#f4f2eb', '#8b867a', '#6b675d', '#1f1e1b', '#ffffff'),
      securityLevel: 'strict',
      fontFamily: 'system-ui, sans-serif',
      flowchart: { useMaxWidth: false },
      sequence: { useMaxWidth: false },
      gantt: { useMaxWidth: false },
    })
  } catch (error) {
    showFault(String(error))
    // The finally at the end still runs after this return, so the parent hears 'drawn' and lifts
    // its waiting cover from the fault too.
    return
  }
  const draw = () => mermaid.run({ querySelector: '.mermaid' })
  try {
    // When the code as written fails, a fresh element with settings.secondTry, the version with
    // quoted labels, takes its place and is drawn once.
    await draw().catch(async error => {
      const code = document.createElement('pre')
      code.className = 'mermaid'
      code.textContent = settings.secondTry
      stage.replaceChildren(code)
      await draw().catch(() => Promise.reject(error)) // which speaks of the code as it was written
    })
  } catch (error) {
    showFault(`${settings.syntaxError}\n${error.message ?? error}`)
    return
  }

  stage.classList.add('drawn')
  const diagram = stage.querySelector('svg')
  const { width, height } = diagram.viewBox.baseVal ?? {}
  // Without a usable viewBox, or with a zero side, the size on screen is measured instead. This
  // must come before showWhole, which divides by it.
  natural = width && height ? { width, height } : diagram.getBoundingClientRect()
  // An inline max-width on the SVG would hold back the width that zoom sets.
  diagram.style.maxWidth = 'none'
  showWhole()

  document.getElementById('in').onclick = () => zoom(scale * 1.2)
  document.getElementById('out').onclick = () => zoom(scale / 1.2)
  fitButton.onclick = showWhole
  let timer
  // Waits until resizing has paused for 120 ms, then fits the diagram anew, which also drops a
  // zoom the user had chosen.
  addEventListener('resize', () => {
    clearTimeout(timer)
    timer = setTimeout(showWhole, 120)
  })
  addEventListener(
    'wheel',
    event => {
      // A plain wheel is left to scroll. With Ctrl or Cmd the browser would zoom the page itself,
      // and preventDefault can stop that only because the listener is not passive.
      if (!event.ctrlKey && !event.metaKey) return
      event.preventDefault()
      zoom(event.deltaY < 0 ? scale * 1.1 : scale / 1.1)
    },
    { passive: false },
  )
})().finally(() => parent.postMessage('drawn', '*'))
