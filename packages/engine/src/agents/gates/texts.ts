/** Why Codex does not start. */
export const CODEX_GATE_COPY = {
  restart: '팀 메시지 데몬이 이 앱보다 오래됐어요 — 앱을 다시 시작해 주세요',
  daemonDown:
    '팀 메시지 데몬을 시작하지 못해 GPT가 팀 메시지를 몰래 쓰지 않는지 확인할 수 없어요 — 잠시 뒤 다시 확인해 주세요',
  wiringFailed:
    '팀 메시지 연결을 확인하지 못했어요(네트워크 폴더의 대화는 확인할 수 없어요) — 앱을 다시 시작한 뒤 다시 확인해 주세요',
  rewire:
    'Codex 설정에 이 앱의 것이 아닌 팀 메시지 연결이 있어요 — Codex 설정 파일에서 그 연결을 지운 뒤 다시 확인해 주세요',
  foreign: (file: string, command: string) =>
    `Codex 설정에 이 앱의 것이 아닌 팀 메시지 연결이 있어요(${command}, ${file}) — 그 파일에서 이 연결을 지운 뒤 다시 확인해 주세요`,
  unreadable: (file: string) =>
    `Codex 설정 파일을 읽지 못해 팀 메시지 연결을 확인할 수 없어요(${file}) — 파일을 고친 뒤 다시 확인해 주세요`,
  sandbox:
    'Codex 샌드박스가 이 PC에 설정되어 있지 않아요 — Codex 설정에서 Windows 샌드박스를 켠 뒤 다시 확인해 주세요',
  sandboxUnknown: 'Codex 샌드박스 상태를 확인하지 못했어요 — Codex CLI를 업데이트한 뒤 다시 확인해 주세요',
}

/** Why Gemini does not start. */
export const GEMINI_GATE_COPY = {
  restart: CODEX_GATE_COPY.restart,
  daemonDown:
    '팀 메시지 데몬을 시작하지 못해 Gemini가 팀 메시지를 몰래 쓰지 않는지 확인할 수 없어요 — 잠시 뒤 다시 확인해 주세요',
  wiringFailed: CODEX_GATE_COPY.wiringFailed,
  rewire:
    'Gemini 설정에 이 앱의 것이 아닌 팀 메시지 연결이 있어요 — Gemini 설정 파일에서 그 연결을 지운 뒤 다시 확인해 주세요',
  foreign: (file: string, command: string) =>
    `Gemini 설정에 이 앱의 것이 아닌 팀 메시지 연결이 있어요(${command}, ${file}) — 그 파일에서 이 연결을 지운 뒤 다시 확인해 주세요`,
  unreadable: (file: string) =>
    `설정 파일을 읽지 못해 Gemini의 팀 메시지 연결을 확인할 수 없어요(${file}) — 파일을 고친 뒤 다시 확인해 주세요`,
  old: (version: string, needed: string) => `Gemini CLI가 오래됐어요(${version}) — ${needed} 이상이 필요해요`,
}

export const UNKNOWN_VERSION = '알 수 없음'
