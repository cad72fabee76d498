import { renderToStaticMarkup } from 'react-dom/server'
import { expect, test } from 'vitest'
import { ZoomableImage } from '../../attachments'
import { ChatMarkdown } from '../../chat/markdown/chat-markdown'
import { storableHtml } from './pasted-html'

test('a picture keeps its address, and the number of a note needs no link', () => {
  const html = renderToStaticMarkup(
    <>
      <ZoomableImage src="data:image/png;base64,AA==" address="../image/outputs/매출.png" alt="매출" />
      <ZoomableImage src="data:image/png;base64,BB==" />
      <ChatMarkdown text={'2024[^a]\n\n[^a]: 통계'} />
    </>,
  )
  const written = storableHtml(html)
  expect(written.match(/ src="[^"]+"/g)).toEqual([
    ' src="../image/outputs/매출.png"',
    ' src="data:image/png;base64,BB=="',
  ])
  expect(written).toContain('2024<sup>[1]</sup>')
})
