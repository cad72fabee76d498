/*
 * Runs the industry table against real files in temporary folders: reading both encodings, falling
 * back to the built-in rows, the search order and the published table itself. The CSV texts are
 * built from the built-in rows, because a file that lacks one of their codes is refused. A new
 * `IndustryFile` reads nothing until `refresh`, so each test that depends on a file's content
 * awaits that first.
 */
import { rmSync, writeFileSync } from 'node:fs'
import iconv from 'iconv-lite'
import { expect, test } from 'vitest'
import { addPublishedTable, HAS_PUBLISHED_TABLE, industryFileIn } from '../../../testing/industry-codes'
import { tempFolder } from '../../../testing/temp-db'
import { BUILT_IN_ROWS } from './built-in-rows'
import { IndustryFile } from './industry-file'
import { type IndustryRow, toIndustry } from './industry-row'

/**
 * The line breaks inside the quoted headings must not matter, as the parser compares headings
 * without white space.
 */
const HEAD =
  '귀속연도,업종코드,업태명,중분류,세분류,세세분류,적용기준내용,"단순경비율\n(일반율)","단순경비율\n(초과율)","기준경비율\n(일반율)"'
/**
 * An absent second rate is written as the first one, since the column must look filled in every
 * row. The parser keeps it for freelancers only.
 */
const csvRow = ({ c, s, m, b, n, r }: IndustryRow) =>
  `2025,${c},"${s}","${m}","${b}","${n}",,${r[0]},${r[1] ?? r[0]},${r[2]}`
/**
 * Extra rows come after all built-in ones, and the last empty entry gives the text a final line
 * break.
 */
const csv = (...more: string[]) => [HEAD, ...BUILT_IN_ROWS.map(csvRow), ...more, ''].join('\r\n')
/**
 * Puts doubled quotes, a comma and a line break into one quoted field, and blanks after the rates.
 * 똠 is missing from the older Korean character set and needs the full CP949 decoder.
 */
const BAKERY = `2025,154104,제조업,식료품,빵류,똠방 빵집,"""빵""을,\n  굽는다 ${'가'.repeat(200)} 끝말",90.1 ,89.8 ,7.0 `

const withFile = async (content: string | Buffer) => {
  const file = industryFileIn(tempFolder())
  writeFileSync(file, content)
  const industries = new IndustryFile(file)
  await industries.refresh()
  return { file, industries }
}

test.each([
  ['UTF-8', Buffer.from(`\uFEFF${csv(BAKERY)}`)],
  ['CP949', iconv.encode(csv(BAKERY), 'cp949')],
])('a file in %s is read, and followed when it goes', async (_, bytes) => {
  const { file, industries } = await withFile(bytes)
  // The line break and its indent become one blank. The cut after 200 characters drops 끝말, so that
  // word can't be found below.
  const detail = `${`"빵"을, 굽는다 ${'가'.repeat(200)}`.slice(0, 200)}…`
  const bakery = {
    code: '154104',
    name: '똠방 빵집',
    detail,
    simple: 0.901,
    simpleOver: null,
    standard: 0.07,
  }
  // The ideographic space separates words too, and their order doesn't matter. The absent
  // `partial` shows that the published rows are in use.
  expect(industries.search('굽는다\u3000똠방')).toEqual({ items: [expect.objectContaining(bakery)] })
  expect(industries.search('끝말').items).toEqual([])
  expect(['개발자', '디자이너'].map((word) => industries.search(word).items[0]?.code)).toEqual([
    '940926',
    '940909',
  ])

  // A missing file is a version of its own, so its removal is noticed and clears the published
  // rows without reporting a problem.
  rmSync(file)
  await industries.refresh()
  expect(industries.search('똠방')).toEqual({ items: [], partial: true, file })
})

// Row 48 is the heading, the 46 built-in rows and then the bakery. Records are counted, not lines,
// so the line break in a field doesn't shift the number. In the last case the emptied line is
// skipped as blank, and the code is then reported as lacking.
test.each<[string | Buffer, string]>([
  ['', '업종코드 표(CSV)가 아니에요'],
  ['이름,값\n빵,1', '업종코드 표(CSV)가 아니에요'],
  [csv('2025,154104,"제조업'), '업종코드 표(CSV)가 아니에요'],
  [Buffer.from([0xff, 0xfe, 0xff]), 'CP949'],
  [csv(BAKERY.replace('제조업', '제조 업')), '48번째 줄의 업태명'],
  [csv(BAKERY.replace('7.0 ', '')), '48번째 줄을 읽을 수 없어요'],
  [csv(BAKERY.replace('2025', '2024')), '2024년 귀속'],
  [csv(BAKERY, BAKERY), '두 번'],
  [csv().replace(/2025,940929.*/, ''), '빠진 업종코드가 있어요 (940929)'],
])('a file that is not the table leaves the built-in rows: %#', async (content, reason) => {
  const { file, industries } = await withFile(content)
  // The file is unchanged, so this refresh reads nothing, and the problem from the first one must
  // survive it.
  await industries.refresh()
  expect(industries.search('940926')).toMatchObject({
    items: [{ simple: 0.644, simpleOver: 0.502, standard: 0.209, booksGroup: '다', ratesGroup: '나' }],
    partial: true,
    problem: expect.stringContaining(reason),
  })

  // The new content changes the file's size or time, which triggers another reading and clears the
  // problem.
  writeFileSync(file, csv(BAKERY))
  await industries.refresh()
  expect(industries.search('')).toEqual({ items: [] })
})

// Two to six digits search the beginning of a code, so 5 alone is taken as a word.
test.each([
  ['  ', []],
  [' 011 ', ['011000', '011001']],
  ['5', []],
  ['99', []],
  // A freelancer's code first, though only its section matches; then a match in the name; then the rest.
  ['수리 작가', ['940100']],
  ['중개업', ['511111', '512214']],
  ['서적', ['940908', '221100']],
  // The examples in the search field.
  ['유튜버', ['940306']],
  ['학원강사', ['940903']],
  ['디자인', ['940909']],
  ['개발자', ['940926']],
])('the search for "%s" finds %j', (query, codes) => {
  // Nothing was refreshed, so the built-in rows answer.
  expect(new IndustryFile('').search(query).items.map(({ code }) => code)).toEqual(codes)
})

test.skipIf(!HAS_PUBLISHED_TABLE)(
  'the published table agrees with the built-in rows and gives the groups',
  async () => {
    const dataDir = tempFolder()
    addPublishedTable(dataDir)
    const industries = new IndustryFile(industryFileIn(dataDir))
    await industries.refresh()

    for (const row of BUILT_IN_ROWS) {
      // Only the description may differ from the built-in row, but it must not be blank.
      expect(industries.industry(row.c)).toEqual({ ...toIndustry(row), detail: expect.stringMatching(/\S/) })
    }
    // The class can't list its rows, so every six-digit code is tried and the unknown ones drop
    // out.
    const all = Array.from({ length: 1_000_000 }, (_, code) => String(code).padStart(6, '0')).flatMap(
      (code) => industries.industry(code) ?? [],
    )
    const upToRetail = all.filter(({ code }) => code <= '523252')
    // A shortened description has 200 characters and the ellipsis.
    const cut = upToRetail.filter(({ detail }) => detail.length === 201)
    const withSecondRate = all.filter(({ simpleOver }) => simpleOver !== null)
    expect([all, upToRetail, cut, withSecondRate].map(({ length }) => length)).toEqual([1542, 932, 356, 39])

    const groups = (query: string) =>
      industries.search(query).items.map((one) => one.booksGroup + one.ratesGroup)[0]
    const queries = ['011000', '221100', '451104', '511111', '욕탕업', '주거용 건물 개발 및 공급업', '741101']
    // The first letter is the group for books, the second the one for rates. They differ only for
    // 욕탕업, which has its own case in `groupsOf`.
    expect(queries.map(groups)).toEqual(['가가', '나나', '가가', '나나', '나다', '나나', '다다'])
    const pharmacies = ['523111', '523114', '523116']
    expect(pharmacies.map((code) => industries.industry(code)?.professional)).toEqual([true, true, false])
    // More industries match, but the search stops at 30.
    expect(industries.search('제조업').items).toHaveLength(30)
  },
)
