// A stand-in for the business card model of NAVER CLOVA OCR. It reads no photo: it always returns the card that the
// test set.
import { randomUUID } from 'node:crypto'
import { createServer } from 'node:http'
import { createRequire } from 'node:module'
import { text as bodyOf } from 'node:stream/consumers'
import { type CardFields, fields, parseJson, records } from '@pelmoria/contract'
import { closeServer, listen } from '../listen'

/** A picture of `SAMPLE_CARD`. */
export const SAMPLE_CARD_PHOTO = createRequire(import.meta.url).resolve('@pelmoria/stand-ins/sample-card.png')

export const SAMPLE_CARD = {
  name: '박서준',
  company: '한빛제분',
  department: '영업팀',
  position: '과장',
  mobile: '010-1234-5678',
  tel: '02-555-0142',
  email: 'seojun@hanbit.example',
  address: '서울특별시 마포구 밀밭로 12, 3층',
}

/** The only key that the stand-in accepts. */
export const OCR_KEY = {
  invokeUrl: 'https://demo.apigw.ntruss.com/custom/v1/1/demo/document/name-card',
  secret: 'demo-secret',
}

/** The first bytes of each format that the service accepts. */
const SIGNATURES: Record<string, string | undefined> = { png: '89504e47', jpg: 'ffd8ff' }

/** The card to return, or the HTTP status of an error. With "silence" it never replies. */
export type OcrAnswer = { card: Partial<CardFields>; language?: string } | number | 'silence'

export const startCardOcr = async (answer: OcrAnswer = { card: SAMPLE_CARD, language: 'ko' }) => {
  /** Tests may change `answer` at any time. */
  const state = { answer, requests: 0 }
  const server = createServer(async (request, response) => {
    const send = (status: number, body: object) =>
      response.writeHead(status, { 'Content-Type': 'application/json' }).end(JSON.stringify(body))
    const refuse = (status: number, code: string, message: string) =>
      send(status, { code, message, path: request.url, timestamp: Date.now() })

    const { version, requestId, timestamp, images } = fields(parseJson(await bodyOf(request)))
    const [image, ...more] = records(images)
    const { answer } = state
    state.requests++
    if (request.method !== 'POST' || request.url !== new URL(OCR_KEY.invokeUrl).pathname) {
      return refuse(400, '0001', 'URL is invalid.')
    }
    if (request.headers['x-ocr-secret'] !== OCR_KEY.secret)
      return refuse(401, '0002', 'Secret key validate failed.')
    if (version !== 'V2' || !requestId || typeof timestamp !== 'number' || !image?.name || more.length > 0) {
      return refuse(400, '0011', 'Request body invalid.')
    }
    if (answer === 'silence') return
    if (typeof answer === 'number') return refuse(answer, '0500', 'Service error.')
    const inferred = isPicture(image)
      ? { inferResult: 'SUCCESS', message: 'SUCCESS', nameCard: nameCard(answer.card, answer.language) }
      : { inferResult: 'ERROR', message: 'Image decoding failed.' }
    return send(200, {
      version,
      requestId,
      timestamp: Date.now(),
      images: [{ uid: randomUUID(), name: image.name, ...inferred }],
    })
  })
  const url = await listen(server)
  return {
    url,
    state,
    env: { PELMORIA_CARD_OCR_ORIGIN: url },
    close: () => closeServer(server),
  }
}

const isPicture = ({ format, data }: Record<string, unknown>): boolean =>
  Buffer.from(String(data), 'base64')
    .toString('hex', 0, 4)
    .startsWith(SIGNATURES[String(format)] ?? 'none')

/** The service returns each field as a list of text fragments. */
const nameCard = (card: Partial<CardFields>, estimatedLanguage?: string) => ({
  meta: { estimatedLanguage },
  result: Object.fromEntries(
    Object.entries(card).map(([field, value]) => [
      field,
      value.split(' ').map((text) => ({ text, keyText: '', confidenceScore: 0.99, boundingPolys: [] })),
    ]),
  ),
})
