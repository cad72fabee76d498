import { type ServerTools, withTarget } from '../approvals'

/** The tools of the embedded browser. The vault's gate decides about those that fill something in. */
export const BROWSER_TOOLS: ServerTools = {
  browser_navigate: { line: withTarget('브라우저에서 열기'), unasked: 'all', onSite: '열기' },
  browser_snapshot: { line: '브라우저 화면 읽기', unasked: 'always' },
  browser_screenshot: { line: '브라우저 화면 찍기', unasked: 'always' },
  browser_click: { line: '브라우저에서 누르기', unasked: 'all', onSite: '누르기' },
  browser_type: { line: withTarget('브라우저에 입력하기'), unasked: 'all', onSite: '입력하기' },
  browser_key: { line: '브라우저에서 키 누르기', unasked: 'all', onSite: '키 누르기' },
  browser_resize: { line: '브라우저 너비 바꾸기', unasked: 'always' },
  browser_tabs: { line: '브라우저 탭 보기', unasked: 'always' },
  browser_tab: { line: '브라우저 탭 바꾸기', unasked: 'always' },
  browser_fill_secret: { line: withTarget('보관함의 값 채우기'), unasked: 'never' },
  browser_fill_new_password: { line: withTarget('새 비밀번호 만들어 채우기'), unasked: 'never' },
  browser_fill_vault_request: { line: withTarget('보관함에 넣을 값 가져오기'), unasked: 'never' },
}
