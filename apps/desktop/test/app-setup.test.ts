// The setup of the image and video apps, on a scripted engine.
import type { ImageSettings, KeySource, ModelList } from '@pelmoria/contract'
import { expect, test } from 'vitest'
import { ffmpegStatus, INSTALLED, KEYS, LIMITS, localStatus, openAppSetup } from './support/app-setup-page'
import { ApplicationPage } from './support/application-page'

const app = new ApplicationPage()
/**
 * An outer list item also contains the text of the items inside it. The last match in document
 * order is the innermost row when they are nested.
 */
const row = (name: string | RegExp) => app.page.getByRole('listitem').filter({ hasText: name }).last()

test('a key is stored and removed, credits pay in its place, and a refused key stays in its field', async () => {
  // Stands for the engine's stored keys. Each accepted change is merged into it, and the next
  // image.models read returns the result.
  let stored: ModelList = { ...KEYS, keys: [{ provider: 'openai', set: false, source: 'byok' }] }
  const store = (change: Partial<ModelList['keys'][number]>) => {
    stored = { ...stored, keys: stored.keys.map((key) => ({ ...key, ...change })) }
    return { ok: true } as const
  }
  const page = await openAppSetup(app, ['image'], {
    'image.models': () => stored,
    'image.setKey': ({ key }) => {
      // A space makes the engine refuse the key, so "sk 1" fails and "sk-1" is stored.
      if (key.includes(' ')) throw new Error('키에 빈칸이 있어요')
      return store({ set: true })
    },
    'image.clearKey': () => store({ set: false }),
    'image.setKeySource': ({ source }) => store({ source }),
  })
  const openai = row('OpenAI (GPT Image)')
  const field = openai.getByLabel('OpenAI (GPT Image) 키', { exact: true })
  await field.fill('sk 1')
  await field.press('Enter')
  await openai.getByText('키에 빈칸이 있어요').waitFor()
  expect(await field.inputValue()).toBe('sk 1')
  await field.fill('sk-1')
  await openai.getByRole('button', { name: '키 저장' }).click()
  await openai.getByText('넣어 둠').waitFor()
  // The field is emptied only after the key was accepted. The refused one above was still there to
  // be corrected.
  expect(await field.inputValue()).toBe('')

  const choice = openai.getByRole('group', { name: 'OpenAI (GPT Image) 결제 방식' })
  await choice.getByRole('button', { name: 'pelmoria 크레딧' }).click()
  await openai.getByText('OpenAI (GPT Image): 이제 pelmoria 크레딧으로 불러요').waitFor()
  // While credits pay, no key is needed and its field is gone. Choosing the own key brings back
  // the row with the key still stored.
  await field.waitFor({ state: 'detached' })
  await choice.getByRole('button', { name: '내 키' }).click()
  const clear = openai.getByRole('button', { name: '키 지우기' })
  await clear.click()
  // Enter falls on the button that has the focus when the question opens, which must be the one
  // that cancels.
  await page.keyboard.press('Enter') // cancels
  await openai.getByText('넣어 둠').waitFor()
  await clear.click()
  // The row and the dialog have a button of the same name, so the search is limited to the dialog.
  await page.getByRole('dialog').getByRole('button', { name: '키 지우기' }).click()
  await openai.getByText('없음').waitFor()
  expect(await page.getByRole('group', { name: /결제 방식$/ }).count()).toBe(1)
})

test('the person can go back to their own key when credits are no longer offered', async () => {
  // The provider is still set to credits although the credits answer says that they are not
  // available.
  let source: KeySource = 'credits'
  const page = await openAppSetup(app, ['image'], {
    'image.models': () => ({ ...KEYS, keys: [{ provider: 'openai', set: true, source }] }),
    'image.credits': () => ({
      available: false,
      signedIn: false,
      balanceUsd: null,
      marginPercent: 5,
      entries: [],
    }),
    'image.setKeySource': (change) => {
      source = change.source
      return { ok: true }
    },
  })
  await app.button('내 키').click()
  await page.getByLabel('OpenAI (GPT Image) 키', { exact: true }).waitFor()
  // After the change back there is nothing left to choose between, so the choice itself
  // disappears.
  expect(await app.button('내 키').count()).toBe(0)
})

test('limits are kept as numbers, and the switch drops amounts that were only typed', async () => {
  let settings: ImageSettings = LIMITS
  const page = await openAppSetup(app, ['image'], {
    'image.setSettings': (change) => {
      // The remote part is merged separately. A plain spread would replace it whole, and a change
      // of accept alone would lose autoUsd.
      settings = { ...settings, ...change, remote: { ...settings.remote, ...change.remote } }
      return settings
    },
  })
  const day = page.getByLabel('하루 한도')
  await day.fill('많이')
  expect(await app.button('한도 저장').isDisabled()).toBe(true)
  // "많이" is no number and blocks saving, whereas "1e3" is one: it is sent as 1000, and the field
  // then shows 1000.
  await day.fill('1e3')
  await day.press('Enter')
  await page.getByText('저장했어요').waitFor()
  // One save sends all amounts together, including the two that were not touched.
  expect(app.called('image.setSettings')).toEqual([
    { dailyCapUsd: 1000, conversationCapUsd: 10, remote: { autoUsd: 0 } },
  ])
  expect(await day.inputValue()).toBe('1000')

  // The 7 is typed but not saved. The switch sends only its own change, and the field falls back
  // to the stored 1000.
  await day.fill('7')
  await page.getByRole('switch', { name: '내 다른 PC가 보낸 실행을 이 PC에서 받기' }).click()
  await app.button('한도 저장').waitFor({ state: 'detached' })
  expect(app.called('image.setSettings').at(-1)).toEqual({ remote: { accept: false } })
  expect(await day.inputValue()).toBe('1000')
  // The amount for runs from other PCs is shown only while this PC accepts them.
  expect(await page.getByLabel(/^그중 묻지 않고/).count()).toBe(0)
})

test('the local worker installs after a question; each download stops for itself', async () => {
  const ok = () => ({ ok: true }) as const
  const page = await openAppSetup(app, ['image'], {
    'image.local.install': ok,
    'image.local.cancel': ok,
    'image.local.setToken': ok,
  })
  await app.button('설치…').click()
  await page.getByRole('alertdialog', { name: '설치 확인' }).getByText('약 5.8GB를 받아').waitFor()
  await app.button('설치 시작').click()
  await expect.poll(() => app.called('image.local.install')).toHaveLength(1)

  const installing = localStatus({ phase: 'installing', step: 'PyTorch 설치' })
  // The scripted status changes before the event is sent, so a page that reads the status again
  // finds the same state as in the event.
  app.answers['image.local.status'] = () => installing
  await app.tell({ type: 'image.local', status: installing })
  await page.getByText('PyTorch 설치').waitFor()
  expect(await app.button('설치…').count()).toBe(0)
  await app.button('멈추기').click()

  const installed = localStatus({ installed: INSTALLED })
  app.answers['image.local.status'] = () => installed
  await app.tell({ type: 'image.local', status: installed })
  await row('받는 중 42%').getByRole('button', { name: '멈추기' }).click()
  // The first stop was for the whole installation and names no model. The second came from the row
  // of one download and names that model alone.
  await expect.poll(() => app.called('image.local.cancel')).toEqual([{}, { model: 'z' }])
  // The download button now lies under the pointer. The second press of a double click must not start the download
  // again.
  const models = installed.models.map((one) => ({ ...one, state: 'missing' as const, progress: null }))
  await app.tell({ type: 'image.local', status: { ...installed, models } })
  await page.getByText('받는 중 42%').waitFor({ state: 'detached' })
  // The pointer has not moved since the stop button was pressed. A click count of 2 marks this
  // press as the second of a double click.
  await page.mouse.down({ clickCount: 2 })
  await page.mouse.up({ clickCount: 2 })
  const gated = row(/^FLUX/).getByRole('button', { name: '받기' })
  expect(await gated.isDisabled()).toBe(true)
  // From here on the engine reports a token, but the page learns of it only after the save, which
  // then frees the gated download.
  app.answers['image.local.status'] = () => ({ ...installed, token: true })
  await page.getByLabel('Hugging Face 토큰', { exact: true }).fill('hf_1')
  await app.button('토큰 저장').click()
  await expect.poll(() => gated.isEnabled()).toBe(true)
  // No download was asked for at all, so the second press had no effect.
  expect(app.called('image.local.download')).toEqual([])
})

test('the video app installs ffmpeg, and has the keys while the image app has none', async () => {
  const page = await openAppSetup(app, ['video'], { 'video.ffmpeg.install': () => ({ ok: true }) })
  // Without the image app, the video app has to offer the key fields itself.
  await page.getByLabel('fal (Wan 영상 등) 키', { exact: true }).waitFor()
  await app.button('설치 (약 29MB 받기)').click()
  await expect.poll(() => app.called('video.ffmpeg.install')).toHaveLength(1)
  await app.tell({ type: 'video.ffmpeg', status: ffmpegStatus({ phase: 'installing' }) })
  await page.getByText('받아서 확인하는 중…').waitFor()
  const path = '/pelmoria/ffmpeg'
  // The finished status brings the path, source and version that the line below is made of.
  await app.tell({
    type: 'video.ffmpeg',
    status: ffmpegStatus({ path, source: 'installed', version: '7.1' }),
  })
  await page.getByText('pelmoria가 설치한 ffmpeg를 써요 · /pelmoria/ffmpeg · 7.1').waitFor()

  // With both apps the video card only points to the keys on the image card. The wait for the
  // label would fail on two matches, so the field exists just once.
  await openAppSetup(app, ['image', 'video'])
  await app.page.getByText('모델 키는 ImagePelmoria 카드의').waitFor()
  await app.page.getByLabel('fal (Wan 영상 등) 키', { exact: true }).waitFor()
})
