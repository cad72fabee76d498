/*
 * Holds the Korean messages of the harness, some of them completed with a tool's name or a reason.
 */
import { withParticle } from '@pelmoria/contract'

const UV_GUIDE = 'https://docs.astral.sh/uv/getting-started/installation/'

/** Texts about the tools that the agents use. */
export const HARNESS_COPY = {
  noUv: `uv가 없어요 — 먼저 uv를 설치해 주세요 (${UV_GUIDE})`,
  installTimedOut: '10분이 지나 설치를 멈췄어요.',
  installed: (tool: string) => `${withParticle(tool, '를')} 설치했어요`,
  noMarketplace: '하네스 마켓플레이스 파일을 찾을 수 없어요',
  terminalInstalled: '터미널 Claude에도 설치했어요 — 새 터미널 세션부터 적용돼요',
  geminiEmpty: '키를 입력해 주세요',
  geminiSaved: 'Gemini 키를 저장했어요',
  geminiCleared: 'Gemini 키를 지웠어요',
  // An empty reason is filtered out, so the text then ends without a colon.
  geminiFailed: (why: string) => ['Gemini 키를 바꾸지 못했어요', why].filter(Boolean).join(': '),
}
