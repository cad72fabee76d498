/*
 * Holds the Korean texts for jobs between PCs, grouped by who produces them: the sealing code, the
 * sending PC and the PC that runs the node. Entries with a name, price or size are functions.
 */
import { particle } from '@pelmoria/contract'
import { runPrice } from '../service/texts'

const GB = 1024 ** 3
/**
 * Rounds to one decimal but never below 0.1: 5,000,000,000 bytes give 4.7, and 10 MB give 0.1
 * instead of 0.
 */
const gbText = (bytes: number): string => String(Math.max(0.1, Math.round((bytes / GB) * 10) / 10))

/**
 * The 40MB must agree with `PLAIN_MAX` in the sealing code. It counts base64, so files reach it at
 * about 30 MB.
 */
export const WIRE_COPY = {
  tooBig: '보낼 이미지가 너무 커요 (40MB까지)',
}

/** Texts on a node that runs on another PC. */
export const REMOTE_COPY = {
  signedOut: '다른 PC로 보내려면 pelmoria에 로그인해 주세요',
  unknownPc: '그 PC를 찾을 수 없어요 · 같은 계정의 다른 PC만 고를 수 있어요',
  sent: (pc: string) => `‘${pc}’에 보냈어요`,
  // The form of a Korean particle depends on the last sound of the word before it, so it is chosen
  // for each PC name.
  offline: (pc: string) =>
    `‘${pc}’${particle(pc, '가')} 꺼져 있거나 답이 없어요 · 그 PC의 pelmoria가 최신인지도 봐 주세요`,
  asking: (pc: string) => `‘${pc}’에서 승인을 기다려요`,
  running: (pc: string) => `‘${pc}’에서 만드는 중`,
  declined: (pc: string) => `‘${pc}’에서 거절했어요`,
  failed: (pc: string) => `‘${pc}’에서 실패했어요`,
  late: (pc: string) => `‘${pc}’${particle(pc, '가')} 너무 오래 답하지 않았어요`,
  badAnswer: (pc: string) => `‘${pc}’의 답을 열 수 없어요`,
  cancelled: '멈췄어요',
  busy: '다른 PC로 보낸 일이 아직 많아요 · 잠시 뒤 다시 해 주세요',
  sendFailed: (pc: string) => `‘${pc}’${particle(pc, '로')} 보내지 못했어요 · 연결을 확인하고 다시 해 주세요`,
}

/** Texts of the PC that runs the node: answers to the sender, and questions to its own person. */
export const WORKER_COPY = {
  noKey: (pc: string, providers: readonly string[]) => `‘${pc}’에 ${providers.join(', ')} 키가 없어요`,
  badNode: (why: string) => `이 노드를 돌릴 수 없어요 · ${why}`,
  noLocal: (pc: string, model: string) =>
    `‘${pc}’에서는 ${model}을(를) 돌릴 수 없어요 · 그 PC에 로컬 GPU 워커가 없거나 이 모델을 아직 쓸 수 없어요(Hugging Face 토큰 등) · 그 PC의 앱 › ImagePelmoria에서 확인해 주세요`,
  // `why` carries the error of the failed sealing, which can be the text in `WIRE_COPY`.
  tooBig: (pc: string, why: string) =>
    `‘${pc}’에서 만든 결과가 너무 커서 돌려보내지 못했어요 (${why}) · 그 PC에서 돌리거나 해상도·길이를 줄여 주세요 · 다시 실행해도 다시 내지 않아요`,
  summary: (from: string, kind: string, usd: number, credited: boolean) =>
    `다른 내 PC ‘${from}’에서 보낸 이미지 실행 · ${kind} · 예상 ${runPrice(usd)} · ${
      credited ? '이 PC의 pelmoria 크레딧으로 내요 (마진 5% 포함)' : '이 PC의 키로 내요'
    }`,
  downloadSummary: (from: string, model: string, bytes: number) =>
    `다른 내 PC ‘${from}’에서 보낸 이미지 실행 · ${model} · 무료지만 이 PC에 모델 가중치 ${gbText(bytes)}GB를 먼저 받아요`,
  downloadDeclined: (pc: string, model: string, bytes: number) =>
    `‘${pc}’에 ${model} 가중치(${gbText(bytes)}GB)가 아직 없고 받는 것을 허락받지 못했어요 · 그 PC에서 허락하거나 그 PC의 앱 › ImagePelmoria에서 미리 받아 주세요`,
}
