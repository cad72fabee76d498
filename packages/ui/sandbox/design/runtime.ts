import { DESIGN_MODES, type Fields, fields, finite, isElementOffset } from '@pelmoria/contract'
import { host } from '../host'
import { forwardMoves } from './canvas-moves'
import { morphFrom, reportDeck, reportMorphs, showSteps } from './deck'
import { offsetsIn, targetOf } from './elements'
import { heightReporter } from './height'
import { postToHost } from './host'
import { Interaction } from './interaction'
import { embedsReporter, reportPins } from './reports'
import { addRules } from './styles'

/** The design's scripts may add, move and remove iframes at any time, without an event. */
const EMBEDS_POLL_MS = 1000
const FIRST_LAYOUT_MS = 50
/** Fonts and remote stylesheets may still change the layout after the load event. */
const SETTLED_MS = 800

interface Options {
  /** The build step to show until the host sends another. */
  firstStep: number
  mode: unknown
  autoHeight: boolean
  onCanvas: boolean
}

/** Runs in the design's document, after its elements and scripts. */
export const startRuntime = ({ firstStep, mode, autoHeight, onCanvas }: Options) => {
  let step = firstStep
  let pins: number[] = [] // the elements with comments, by the positions of their start tags

  showSteps(step) // before adding the rules, or later steps would visibly fade out
  addRules()
  const reportHeight = heightReporter(autoHeight)
  /** Reports embedded websites. */
  const reportEmbeds = embedsReporter()
  if (onCanvas) forwardMoves() // first, since the tools swallow their events
  const interaction = new Interaction()
  addEventListener('click', stayOnPage)

  setInterval(reportEmbeds, EMBEDS_POLL_MS)
  addEventListener('load', () => {
    reportHeight()
    reportDeck()
    showSteps(step)
    reportEmbeds()
    reportMorphs()
    reportPins(pins)
    interaction.remeasure()
  })
  new ResizeObserver(() => {
    reportHeight()
    reportPins(pins)
    reportEmbeds()
  }).observe(document.documentElement)
  setTimeout(reportHeight, FIRST_LAYOUT_MS)
  setTimeout(() => {
    reportHeight()
    reportMorphs()
    reportPins(pins)
  }, SETTLED_MS)

  const setMode = (wanted: unknown) => {
    const mode = DESIGN_MODES.find((known) => known === wanted)
    if (mode) interaction.setMode(mode)
  }
  setMode(mode) // The person may press the page before any other message has arrived.

  const handleMessage = (message: Fields) => {
    const { ats, at, from } = message
    switch (message.type) {
      case 'pelmoria-design:step':
        if (typeof message.step !== 'number') break
        step = message.step
        showSteps(step)
        reportEmbeds()
        break
      case 'pelmoria-design:mode':
        setMode(message.mode)
        break
      case 'pelmoria-design:leave':
        postToHost({ type: 'left' })
        break
      case 'pelmoria-design:scale': {
        const scale = finite(message.scale)
        if (scale !== undefined && scale > 0) interaction.overlays.setScale(scale)
        break
      }
      case 'pelmoria-design:morph': {
        const ms = finite(message.ms)
        if (Array.isArray(from) && ms !== undefined) morphFrom(from, ms)
        break
      }
      case 'pelmoria-design:select':
        if (Array.isArray(ats)) interaction.select(offsetsIn(ats))
        break
      case 'pelmoria-design:editText':
        if (isElementOffset(at)) interaction.editText(at)
        break
      case 'pelmoria-design:boxes':
        if (!Array.isArray(ats)) break
        pins = offsetsIn(ats)
        reportPins(pins)
        break
      case 'pelmoria-design:nudge': {
        const [dx, dy] = [finite(message.dx), finite(message.dy)]
        if (dx !== undefined && dy !== undefined) interaction.nudge(dx, dy)
      }
    }
  }
  addEventListener('message', ({ source, data }) => {
    if (source === host) handleMessage(fields(data))
  })

  postToHost({ type: 'live' })
}

/** Blocks links to other pages, which would replace the design with an error page. */
const stayOnPage = (event: MouseEvent) => {
  const href = targetOf(event)?.closest('a[href], area[href]')?.getAttribute('href')
  if (typeof href === 'string' && !/^\s*(#|javascript:)/i.test(href)) event.preventDefault()
}
