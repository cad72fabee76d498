// Summarises an agent's report in a few Korean lines. The remote PC wrote the report, so no field can be trusted.

import {
  cut,
  type DispatchAction,
  type Fields,
  fields,
  finite,
  isDispatchAction,
  isRecord,
  texts,
} from '@pelmoria/contract'

const PRINTER = new Map(
  Object.entries({
    paused: '일시 중지',
    error: '오류',
    paper_jam: '용지 걸림',
    paper_out: '용지 없음',
    paper_problem: '용지 문제',
    offline: '오프라인',
    work_offline: '오프라인으로 사용',
    printing: '인쇄 중',
    not_available: '사용 불가',
    toner_low: '토너 부족',
    no_toner: '토너 없음',
    user_intervention: '확인 필요',
    door_open: '덮개 열림',
    server_unknown: '서버 알 수 없음',
  }),
)

const SERVICE = new Map(
  Object.entries({
    running: '실행 중',
    stopped: '멈춤',
    start_pending: '시작하는 중',
    stop_pending: '멈추는 중',
    paused: '일시 중지',
    not_found: '그런 서비스 없음',
  }),
)

const WHEN_EMPTY: Partial<Record<DispatchAction, string>> = {
  'printers.list': '프린터 없음',
  'events.recent': '최근 오류 없음',
}

const isShown = (value: unknown): value is string | number =>
  typeof value === 'string' || typeof value === 'number'
const shown = (value: unknown): string => (isShown(value) ? String(value) : '?')
const firstItems = (count: number, list: unknown): unknown[] =>
  Array.isArray(list) ? list.slice(0, count) : []
const textIf = (condition: boolean, text: string): string => (condition ? text : '')

const gigabytes = (value: unknown): string => {
  const bytes = finite(value)
  return bytes === undefined ? '?' : `${(bytes / 1024 ** 3).toFixed(1)} GB`
}

const megabytes = (value: unknown): string => {
  const bytes = finite(value)
  return bytes === undefined ? '?' : `${Math.round(bytes / 1024 ** 2)} MB`
}

const summaryLines = ({
  hostname,
  os,
  arch,
  agent_version,
  uptime_s,
  cpus,
  memory,
  disks,
}: Fields): string[] => {
  const lines = [`${shown(hostname)} · ${shown(os)} ${shown(arch)} · 에이전트 ${shown(agent_version)}`]
  if (typeof uptime_s === 'number')
    lines.push(`켜진 지 ${Math.floor(uptime_s / 3600)}시간 · CPU ${shown(cpus)}개`)
  if (isRecord(memory)) {
    const free = textIf(typeof memory.free === 'number', ` 중 ${gigabytes(memory.free)} 남음`)
    lines.push(`메모리 ${gigabytes(memory.total)}${free}`)
  }
  for (const { mount, free, total } of firstItems(26, disks).map(fields)) {
    lines.push(`디스크 ${shown(mount)} — ${gigabytes(free)} 남음 / ${gigabytes(total)}`)
  }
  return lines.map((line) => cut(line, 200))
}

const printerLines = (printer: unknown): string[] => {
  if (!isRecord(printer)) return texts([printer])
  const states = texts(printer.status).map((code) => PRINTER.get(code) ?? code)
  return [
    `${shown(printer.name)} — 대기 ${shown(printer.jobs)}개${textIf(states.length > 0, ` · ${states.join(', ')}`)}`,
  ]
}

const processLine = ({ name, pid, memory, hung }: Fields): string =>
  `${shown(name)} (PID ${shown(pid)}) — ${megabytes(memory)}${textIf(hung === true, ' · 응답 없음')}`

const eventLine = ({ time, provider, id, message }: Fields): string =>
  [time, provider, id].filter(isShown).join(' ') + (typeof message === 'string' ? ` — ${message}` : '')

const LINES: Record<DispatchAction, (result: Fields) => string[]> = {
  'system.summary': summaryLines,
  'network.check': ({ host, dns_ok, dns_ms, port, tcp_ok, tcp_ms, error }) => {
    const found = `${shown(dns_ms)}ms · 포트 ${shown(port)} 연결 ${tcp_ok === true ? `${shown(tcp_ms)}ms` : '안 됨'}`
    return [`${shown(host)} — 이름 풀이 ${dns_ok === true ? found : '실패'}`, ...texts([error])]
  },
  'printers.list': ({ printers }) => firstItems(50, printers).flatMap(printerLines),
  'services.status': ({ name, service, state, pid }) => {
    const word = SERVICE.get(shown(state)) ?? shown(state)
    return [
      `${shown(name)} (${shown(service)}) — ${word}${textIf(typeof pid === 'number', ` · PID ${shown(pid)}`)}`,
    ]
  },
  'processes.top': ({ top, hung_checked }) => [
    ...firstItems(10, top).map(fields).map(processLine),
    ...(hung_checked === false ? ['응답 없음 여부는 이 에이전트가 볼 수 없어요(서비스로 도는 중)'] : []),
  ],
  'events.recent': ({ events }) => firstItems(50, events).map(fields).map(eventLine).filter(Boolean),
  'updates.pending': ({ count, reboot_required, titles }) => [
    `대기 중인 업데이트 ${shown(count)}개${textIf(reboot_required === true, ' · 다시 시작 필요')}`,
    ...texts(titles)
      .slice(0, 50)
      .map((title) => `· ${title}`),
  ],
  'app.logs': ({ lines }) => texts(lines).slice(0, 200),
}

export const reportLines = (action: string, result: unknown): string[] => {
  if (!isDispatchAction(action)) return []
  const lines = isRecord(result) ? LINES[action](result) : []
  return lines.length > 0 ? lines.map((line) => cut(line, 400)) : texts([WHEN_EMPTY[action]])
}

export const argsLine = (args: Fields): string => {
  const entries = Object.entries(args).filter(([, value]) => isShown(value))
  return cut(entries.map(([name, value]) => `${name} ${value}`).join(' · '), 120)
}
