import { IMPORT_COPY, WHAT } from './texts'

export type Column = keyof typeof WHAT

/** The accepted header names of each column, the most likely first. */
const COLUMNS: [Column, string][] = [
  [
    'site',
    'url loginuri 로그인주소 사이트주소 url주소 website site origin address 사이트 주소 웹사이트 홈페이지',
  ],
  [
    'username',
    'username loginusername 아이디 로그인아이디 id user login 계정 사용자이름 사용자명 email 이메일',
  ],
  ['password', 'password loginpassword 비밀번호 비번 패스워드 pw pass passwd'],
  ['name', 'name title 이름 서비스 서비스명 사이트이름'],
  ['note', 'note notes comment comments 메모 비고'],
]

const norm = (cell: string) => cell.toLowerCase().replace(/[\s_.()-]+/g, '')

/** The index of each column that the header has, or why the file cannot be imported. */
export const findColumns = (header: readonly string[]): Map<Column, number> | { why: string } => {
  const cells = header.map(norm)
  const places = new Map<Column, number>()
  for (const [column, names] of COLUMNS) {
    const name = names.split(' ').find((one) => cells.includes(one))
    if (name === undefined) continue
    if (cells.indexOf(name) !== cells.lastIndexOf(name)) return { why: IMPORT_COPY.ambiguous(WHAT[column]) }
    places.set(column, cells.indexOf(name))
  }
  return places.has('site') && places.has('username') && places.has('password')
    ? places
    : { why: IMPORT_COPY.noHeader }
}
