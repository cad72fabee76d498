/** What a connector's tool does: read, send something out, delete, or change anything else. */
export type ConnectorEffect = 'read' | 'send' | 'delete' | 'change'

/** A connector's tool in words for the person, derived from its name. */
export interface ConnectorTool {
  service: string
  action: string
  object: string | null
  effect: ConnectorEffect
}

/** Words in tool names that tell what the tool does. */
const VERBS: readonly [words: string, action: string, effect: ConnectorEffect][] = [
  ['search find query lookup', '찾기', 'read'],
  ['list ls browse', '목록 보기', 'read'],
  ['get read fetch view show download export open describe inspect whoami check count', '읽기', 'read'],
  ['send reply forward post publish share invite notify comment respond', '보내기', 'send'],
  ['delete remove trash archive unpublish cancel revoke clear', '지우기', 'delete'],
  ['create add new insert upload copy duplicate generate draft schedule book', '만들기', 'change'],
  [
    'update edit modify set patch move rename label mark apply deploy run execute enable disable connect',
    '바꾸기',
    'change',
  ],
]

/** Words in tool names that tell what the tool works on. */
const OBJECTS: readonly [words: string, object: string][] = [
  ['thread threads message messages mail mails email emails inbox', '메일'],
  ['draft drafts', '임시 메일'],
  ['file files document documents doc docs folder folders attachment attachments', '파일'],
  ['event events calendar calendars meeting meetings', '일정'],
  ['page pages database databases note notes', '페이지'],
  ['sheet sheets spreadsheet spreadsheets values row rows cell cells', '시트'],
  ['slide slides presentation presentations', '슬라이드'],
  ['issue issues ticket tickets task tasks', '이슈'],
  ['label labels', '라벨'],
  ['user users contact contacts people member members', '사람'],
  ['project projects repo repos repositories', '프로젝트'],
  ['table tables sql migration migrations', 'DB'],
  ['comment comments', '댓글'],
]

/** Describes a tool by its full name. Null for a tool that belongs to no tool server. */
export const connectorTool = (tool: string): ConnectorTool | null => {
  const [, server, name] = /^mcp__(.+?)__(.+)$/s.exec(tool) ?? []
  if (!server || !name) return null

  const words = name.split(/[_\-\s]+|(?<=[a-z])(?=[A-Z])/).map((word) => word.toLowerCase())
  const [, action = name.replaceAll('_', ' '), effect = 'change'] = rowOf(VERBS, words) ?? []
  const [, object = null] = rowOf(OBJECTS, words) ?? []
  return { service: serviceName(server), action, object, effect }
}

/** Finds the first row that contains a word of the name. Earlier words of the name win over later ones. */
const rowOf = <Row extends readonly [string, ...unknown[]]>(
  rows: readonly Row[],
  words: readonly string[],
): Row | undefined =>
  words.map((word) => rows.find(([known]) => known.split(' ').includes(word))).find((row) => row)

const serviceName = (server: string): string =>
  server
    .replace(/^claude_ai_/, '')
    .replace(/[_-]+/g, ' ')
    .trim()
    .replace(/(?<!\S)\S/gu, (letter) => letter.toUpperCase()) || server
