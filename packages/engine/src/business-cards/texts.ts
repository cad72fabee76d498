/*
 * Holds the Korean texts of the business card code, grouped by where they are needed: storing
 * cards, keeping the key, scanning, and calling Clova. The hint about the URL is built from the
 * contract's constants, so it changes along with them.
 */
import { CLOVA_GATEWAY_DOMAIN, CLOVA_PATH_END } from '@pelmoria/contract'

export const CARDS_STORE_COPY = {
  badText: '글자는 200자까지예요 (메모는 2000자)',
  empty: '이름·회사·전화·메일 중 하나는 적어 주세요',
  noCard: '그 명함을 찾지 못했어요',
  noScan: '찍은 사진을 찾지 못했어요 — 다시 찍어 주세요',
  badImage: '명함 사진은 PNG·JPEG·GIF·WebP만 받아요',
  bigImage: '사진이 너무 커요 — 줄여서 다시 보내 주세요',
} as const

export const NO_KEY_STORE = '이 PC에서는 키를 보관할 수 없어요'

export const SCAN_COPY = { none: '명함을 읽지 못했어요 — 사진은 두었으니 직접 적어 주세요' } as const

/** The person sees the first two; the others go to the event log. */
export const CLOVA_COPY = {
  badUrl: `Invoke URL은 https://….${CLOVA_GATEWAY_DOMAIN}/…${CLOVA_PATH_END} 모양이어야 해요`,
  badSecret: 'Secret은 공백 없는 영문·숫자·기호 200자 이하예요',
  badKey: 'CLOVA 키가 맞지 않아요 — 설정에서 Invoke URL과 Secret을 확인해 주세요',
  busy: 'CLOVA가 요청이 많다고 해요 — 잠시 뒤에 다시 해 보세요',
  // The one entry to call as a function: 503 gives 'CLOVA가 오류로 답했어요 (503)'.
  http: (status: number) => `CLOVA가 오류로 답했어요 (${status})`,
  unreadable: 'CLOVA가 사진을 읽지 못했어요',
  badFormat: 'CLOVA는 PNG·JPEG만 읽어요',
  timeout: 'CLOVA가 제때 답하지 않았어요',
  unexpected: 'CLOVA의 답이 예상한 모양이 아니에요',
} as const
