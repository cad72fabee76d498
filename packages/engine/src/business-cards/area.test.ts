/*
 * Follows a photographed business card from scan to fields. With a key set, the OCR service reads
 * first; Claude takes over when that fails or yields nothing usable, and if nobody can read it the
 * photo is kept for manual entry. The scan tests run a whole engine against a local fake of the
 * service, with a fake clock and a fake Claude reader. They also look into the event log and the
 * pending folder, because the scan's answer alone does not show why a reader was passed over. The
 * closing tests call the reader and the key checks directly.
 */
import { readdirSync, readFileSync } from 'node:fs'
import path from 'node:path'
import { type CardImage, EMPTY_CARD_FIELDS } from '@pelmoria/contract'
import { OCR_KEY, type OcrAnswer, SAMPLE_CARD, startCardOcr } from '@pelmoria/stand-ins/card-ocr'
import Database from 'better-sqlite3'
import { expect, onTestFinished, test, vi } from 'vitest'
import { FakeClock } from '../../testing/fake-clock'
import { openEngine } from '../../testing/open-engine'
import { PIXEL } from '../../testing/pixel'
import { serve } from '../../testing/serve'
import { tempFolder } from '../../testing/temp-db'
import { testSealer } from '../../testing/test-sealer'
import { safeStorageCardKeys } from '../vault'
import type { CardAnswer } from './card-reading'
import { parseClova, readWithClova } from './clova'
import { checkInvokeUrl, checkSecret } from './clova-key'
import { CLOVA_COPY, NO_KEY_STORE, SCAN_COPY } from './texts'

/**
 * A fixed answer for the fake reader, so a scan that returns these values was read by Claude.
 */
const BY_CLAUDE = { fields: { ...EMPTY_CARD_FIELDS, name: 'Kim' }, language: 'en' }

/** An engine with a fake OCR service, and a keychain that is available only after a call of `ready`. */
const setUp = async (answer?: OcrAnswer, folder = tempFolder()) => {
  const ocr = await startCardOcr(answer)
  onTestFinished(ocr.close)
  const ready = vi.fn(async () => {})
  const sealer = { ...testSealer(), ready, available: () => ready.mock.calls.length > 0 }
  const claude = vi.fn(async (): Promise<CardAnswer> => ({ ok: true, ...BY_CLAUDE }))
  const clock = new FakeClock()
  const engine = openEngine(folder, {
    clock,
    cardKeys: safeStorageCardKeys(path.join(folder, 'cards-ocr.json'), sealer),
    cardOcrOrigin: ocr.url,
    cardsClaude: claude,
  })
  const changes = vi.fn()
  engine.onEvent(({ type }) => type === 'cards.changed' && changes())
  // Opens the database read-only beside the engine and returns the details of the logged card
  // events.
  const logged = () => {
    const db = new Database(path.join(folder, 'engine.db'), { readonly: true })
    const details = db
      .prepare<[], string>("SELECT detail FROM events WHERE kind LIKE 'cards.%'")
      .pluck()
      .all()
    db.close()
    return details.map((detail) => JSON.parse(detail))
  }
  const pending = () => readdirSync(path.join(folder, 'cards', 'pending'))
  return { ...engine, folder, ocr, ready, claude, clock, changes, logged, pending }
}

test('the key is sealed, serves the next engine too, and can be removed', async () => {
  const first = await setUp()
  expect(await first.call('cards.ocrStatus', {})).toEqual({ clova: false, claude: true })
  // Asking for the status must not touch the keychain; only storing or using a key may.
  expect(first.ready).not.toHaveBeenCalled()
  expect(await first.call('cards.setClova', OCR_KEY)).toEqual({ clova: true, claude: true })
  expect(first.changes).toHaveBeenCalledOnce()
  expect(readFileSync(path.join(first.folder, 'cards-ocr.json'), 'utf8')).not.toContain(OCR_KEY.secret)
  // The first engine has to stop before the second opens the same folder. The second gets its own
  // fakes, so its counts start at zero.
  await first.stop()

  const { call, changes, claude } = await setUp({ card: SAMPLE_CARD, language: 'KO-kr' }, first.folder)
  const scan = await call('cards.scan', { image: PIXEL })
  const { scanId, fields } = scan
  expect(scan).toEqual({
    scanId,
    fields: { ...EMPTY_CARD_FIELDS, ...SAMPLE_CARD },
    reader: 'clova',
    language: 'KO-kr',
  })
  // The stored key was enough: Claude was not asked, and a scan alone does not count as a change.
  expect([claude.mock.calls, changes.mock.calls]).toEqual([[], []])
  expect(await call('cards.save', { scanId, fields })).toMatchObject({
    card: { reader: 'clova', hasImage: true },
  })
  expect(await call('cards.clearClova', {})).toMatchObject({ clova: false })
  // One change for the saved card and one for the removed key.
  expect(changes).toHaveBeenCalledTimes(2)
})

test('without a key store, that is the complaint', async () => {
  // Without `cardKeys` there is nowhere to seal a key, so setting one fails. Clearing still
  // succeeds, as there is nothing to remove.
  const { call } = openEngine(tempFolder())
  await expect(call('cards.setClova', { invokeUrl: '', secret: '' })).rejects.toThrow(NO_KEY_STORE)
  expect(await call('cards.clearClova', {})).toEqual({ clova: false, claude: true })
})

/**
 * The log detail of a read that failed, as opposed to an answer that arrived but could not be
 * used.
 */
const failed = (error: string) => ({ reason: 'error', error })

// Each row gives the expected log detail, the fake service's answer and the photo. A readable card
// is still passed on when its language is 'zh' or missing, and one with only a fax number counts
// as empty. In the last two rows the photo itself is at fault, so no answer is set.
test.for<[object, OcrAnswer?, CardImage?]>([
  [
    { reason: 'language', language: 'zh' },
    { card: SAMPLE_CARD, language: 'zh' },
  ],
  [{ reason: 'language', language: null }, { card: SAMPLE_CARD }],
  [
    { reason: 'empty', language: 'ko' },
    { card: { fax: '1' }, language: 'ko' },
  ],
  [failed(CLOVA_COPY.busy), 400],
  [failed(CLOVA_COPY.busy), 429],
  [failed(CLOVA_COPY.badKey), 401],
  [failed('CLOVA가 오류로 답했어요 (500)'), 500],
  [failed(CLOVA_COPY.badFormat), undefined, { ...PIXEL, mediaType: 'image/gif' }],
  [failed(CLOVA_COPY.unreadable), undefined, { ...PIXEL, data: 'AAAA' }],
])('Claude reads after the OCR service: %j', async ([detail, answer, image = PIXEL]) => {
  const { call, logged } = await setUp(answer)
  await call('cards.setClova', OCR_KEY)
  // The result is the same in each row, so only the log tells the reasons apart.
  expect(await call('cards.scan', { image })).toMatchObject({ reader: 'claude', ...BY_CLAUDE })
  expect(logged()).toEqual([detail])
})

test('a silent service gets 30 seconds, and the photo is kept when nobody can read it', async () => {
  const { call, ocr, clock, claude, logged, pending } = await setUp('silence')
  await call('cards.setClova', OCR_KEY)
  claude.mockRejectedValue(new Error('no program'))
  const scanning = call('cards.scan', { image: PIXEL })
  // The request must have arrived before the clock moves. Otherwise the timeout might not be
  // running yet, and advancing would pass it by.
  await vi.waitUntil(() => ocr.state.requests === 1)
  await clock.advance(30_000)
  const { scanId, ...scan } = await scanning
  expect(scan).toEqual({ fields: EMPTY_CARD_FIELDS, reader: 'none', language: null, note: SCAN_COPY.none })
  // The file carries the scan's id, so the photo can be found again for manual entry.
  expect(pending()).toEqual([`${scanId}.manual.png`])

  await call('cards.scan', { image: PIXEL, reader: 'claude' })
  await call('cards.scan', { image: PIXEL, reader: 'none' })
  expect(pending()).toHaveLength(3)
  // Naming a reader skips the OCR service: three scans, but still one request.
  expect(ocr.state.requests).toBe(1)
  // The first scan logs two failures, the service's and then Claude's. The second logs only
  // Claude's, and the scan without a reader logs nothing.
  expect(logged()).toEqual([
    failed(CLOVA_COPY.timeout),
    { error: 'no program', afterClova: true },
    { error: 'no program', afterClova: false },
  ])
})

test('stopping the engine ends a read, starts no other, and keeps the photo', async () => {
  const { call, stop, ocr, claude, pending } = await setUp('silence')
  await call('cards.setClova', OCR_KEY)
  const scanning = call('cards.scan', { image: PIXEL })
  await vi.waitUntil(() => ocr.state.requests === 1)
  // Stopping while the request hangs must let the scan finish normally with its photo kept, and
  // must not fall through to Claude.
  await stop()
  expect(pending()).toEqual([`${(await scanning).scanId}.manual.png`])
  expect(claude).not.toHaveBeenCalled()
})

test('a redirect is not followed', async () => {
  const { ocr } = await setUp()
  const origin = await serve((request, response) =>
    response.writeHead(307, { Location: ocr.url + request.url }).end(),
  )
  await expect(readWithClova({ ...OCR_KEY, image: PIXEL }, { origin })).rejects.toThrow()
  expect(ocr.state.requests).toBe(0)
})

test("the service's pieces of text are joined, and another shape is refused", () => {
  const answer = (nameCard?: object) => ({ images: [{ inferResult: 'SUCCESS', nameCard }] })
  // Pieces are trimmed, those without text are dropped, and the rest are joined by one space. A
  // field that is no list stays empty.
  const result = { name: [{ text: ' 김 ' }, {}, { text: ' ' }, { text: '민준' }], tel: 'no list' }
  expect(parseClova(answer({ result })).fields).toEqual({ ...EMPTY_CARD_FIELDS, name: '김 민준' })
  for (const body of [null, { images: [] }, answer()])
    expect(() => parseClova(body)).toThrow(CLOVA_COPY.unexpected)
})

test("only the vendor's address and a plain secret are taken", () => {
  const url = OCR_KEY.invokeUrl
  // Surrounding spaces, capitals in the host and the default port 443 are normalised away, so the
  // plain address comes back.
  expect(checkInvokeUrl(` ${url.replace('.com', '.COM:443')} `)).toBe(url)
  // Near misses of the valid address, such as another port, a user name or a longer host. The one
  // padded to 501 characters would be valid once trimmed, so the length is checked first.
  for (const bad of [
    `${url}?`,
    `${url}#`,
    `${url}/`,
    url.padEnd(501),
    url.replace('https', 'http'),
    url.replace('//', '//me@'),
    url.replace('.com', '.com:8443'),
    url.replace('.com', '.com.example'),
    url.replace('demo.', 'demo'),
    7,
  ]) {
    expect(() => checkInvokeUrl(bad), String(bad)).toThrow(CLOVA_COPY.badUrl)
  }
  expect(checkSecret(' a+/= ')).toBe('a+/=')
  for (const bad of ['', 'a b', '키', 'a'.repeat(201)])
    expect(() => checkSecret(bad)).toThrow(CLOVA_COPY.badSecret)
})
