// From the press on a deck's card until its first slide stands on the stage.
import { writeSampleDeck } from '@pelmoria/stand-ins/slides'
import { openSlidesApplication } from '../test/support/slides-application'

const [FEW, MANY] = [10, 200]

const opened = await openSlidesApplication((cwd) => {
  for (const slides of [FEW, MANY])
    writeSampleDeck(cwd, { deck: `of-${slides}`, title: `${slides}장`, slides })
  return {}
})
const { page, button } = opened

const OPEN = `(label) => new Promise((resolve) => {
  const start = performance.now()
  addEventListener('message', function heard({ data, source }) {
    const onStage = document.querySelector('[data-slide-stage] iframe')?.contentWindow === source
    if (!onStage || data?.type !== 'live') return
    removeEventListener('message', heard)
    resolve(performance.now() - start)
  })
  document.querySelector('[aria-label="' + label + '"]').click()
})`

const msToOpen = async (slides: number) => {
  const card = `${slides}장 열기`
  await button(card).locator('iframe').waitFor()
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
