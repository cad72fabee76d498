// The time from the click on a deck's card until its first slide is shown on the stage.
import { writeSampleDeck } from '@pelmoria/stand-ins/slides'
import { foreignFrame } from '../test/support/foreign-frame'
import { openSlidesApplication } from '../test/support/slides-application'

const [FEW, MANY] = [10, 200]

const opened = await openSlidesApplication((cwd) => {
  for (const slides of [FEW, MANY])
    writeSampleDeck(cwd, { deck: `of-${slides}`, title: `${slides}장`, slides })
  return {}
})
const { page, button } = opened

/** Makes closed shadow roots open, so that the stage's frame can be told from those of the thumbnails. */
const OPEN_SHADOWS = `{
  const { attachShadow } = Element.prototype
  Element.prototype.attachShadow = function (init) { return attachShadow.call(this, { ...init, mode: 'open' }) }
}`

const OPEN = `(label) => new Promise((resolve) => {
  const start = performance.now()
  addEventListener('message', function heard({ data, source }) {
    const box = document.querySelector('[data-slide-stage] [data-foreign-frame]')
    const onStage = box?.shadowRoot.querySelector('iframe').contentWindow === source
    if (!onStage || data?.type !== 'live') return
    removeEventListener('message', heard)
    resolve(performance.now() - start)
  })
  document.querySelector('[aria-label="' + label + '"]').click()
})`

await page.evaluate(OPEN_SHADOWS)

const msToOpen = async (slides: number) => {
  const card = `${slides}장 열기`
  await foreignFrame(button(card)).waitFor()
  const ms = await page.evaluate<number>(`(${OPEN})('${card}')`)
  await page.getByRole('button', { name: '덱 목록으로' }).click()
  return ms
}

const msForEachSlide = async (slides: number) => (await msToOpen(slides)) / slides

export default {
  'opening a deck of 200 slides against one of 10, for each slide': {
    aim: 1,
    run: () => msForEachSlide(MANY),
    against: () => msForEachSlide(FEW),
  },
}

export const close = opened.close
