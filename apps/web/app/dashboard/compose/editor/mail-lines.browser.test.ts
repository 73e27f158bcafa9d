import { Selection } from '@tiptap/pm/state'
import { expect, onTestFinished, test } from 'vitest'
import { userEvent } from 'vitest/browser'
import { applyLink } from '../link-prompt.ts'
import { createEditor, docProseText } from './create-editor.ts'
import { mailHtml, textToLines } from './mail-lines.ts'
import { writeOutLinks } from './write-out-links.ts'

function open(html: string) {
  const editor = createEditor({ html, className: '', placeholder: () => '', onChange() {} })
  onTestFinished(() => editor.destroy())
  return { editor, text: () => docProseText(editor.state.doc) }
}

function openForTyping() {
  const opened = open('')
  const { view } = opened.editor
  view.dom.style.whiteSpace = 'pre-wrap'
  document.body.append(view.dom)
  view.focus()
  return opened
}

function paste({ view }: ReturnType<typeof createEditor>, html: string, text: string) {
  const clipboardData = new DataTransfer()
  if (html) clipboardData.setData('text/html', html)
  clipboardData.setData('text/plain', text)
  view.dom.dispatchEvent(new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true }))
}

test('the lines of a mail are those of the editor, also when its draft is opened again', () => {
  const text = 'Hi,\n\nHarbour Street 5\n12345 Bergen\n\n\nBest\nRobin'
  const { editor, text: written } = open('')
  editor.view.pasteText(text)
  editor.commands.setHardBreak()
  const sent = mailHtml(editor)
  expect([written(), open(textToLines(text)).text(), open(sent).text()]).toEqual([text, text, text])
  expect(mailHtml(open(sent).editor)).toBe(sent)

  const mail = document.body.appendChild(document.createElement('div'))
  onTestFinished(() => mail.remove())
  mail.innerHTML = sent
  const heights = Array.from(mail.children, line => line.clientHeight / mail.children[0]!.clientHeight)
  expect(heights).toEqual([1, 1, 1, 1, 1, 1, 1, 2])
})

test('a draft that ends in a space is opened again with it', () => {
  const { editor } = open('<p>Dear Grace,</p>')
  editor.view.dispatch(editor.state.tr.insertText(' ', editor.state.doc.content.size - 1))
  expect(open(mailHtml(editor)).editor.state.doc.textContent).toBe('Dear Grace, ')
})

test.each([
  ['<div>Hi</div><div><br></div><div>there<br></div>\n<div><b><br></b></div><div>Bye</div>', 'Hi\n\nthere\n\nBye'],
  ['<p>Hi</p><br><p>there<br><br></p><ul><li>one<br></li><li><br></li></ul>', 'Hi\n\nthere\n\n- one\n-'],
  ['Hi<br><br>there<br><b>too</b><br><div>Bye</div>', 'Hi\n\nthere\ntoo\nBye'],
  [
    '<div>Hi</div><div><b></b><br></div><h5>there</h5><h5><br></h5><p><b>Bye<br></b><br></p>Ann',
    'Hi\n\nthere\n\nBye\n\nAnn',
  ],
  ['<b><p>Hi</p><br><p>Ann <img alt="🙂" src="data:,">!</p></b><br><p>Bye</p>', 'Hi\n\nAnn 🙂!\n\nBye'],
  ['<div>Hi<br><br></div><p>there<br>\nyou<br><br></p>Bye', 'Hi\n\nthere\nyou\n\nBye'],
])('breaks in another program’s draft are as many lines as there: %s', (html, lines) => {
  const { editor, text } = open(html)
  expect(text()).toBe(lines)
  expect(open(mailHtml(editor)).text()).toBe(lines)

  const pasted = open('')
  pasted.editor.view.pasteHTML(html)
  editor.commands.selectAll()
  const copy = open('')
  copy.editor.view.pasteHTML(editor.view.serializeForClipboard(editor.state.selection.content()).dom.innerHTML)
  expect([pasted.text(), copy.text()]).toEqual([lines, lines])
})

test('a typed day that became a list keeps its number in plain text', () => {
  const { text } = open(
    '<ol start="15"><li><p>January suits me</p></li></ol><ul><li><p>bring</p><p>the plan</p></li></ul>',
  )
  expect(text()).toBe('15. January suits me\n- bring\nthe plan')
})

test('who marks each line finds no mark twice, and dashes below their number', async () => {
  const { editor, text } = openForTyping()
  await userEvent.keyboard('1. Rent{Enter}2. Keys{Enter}7. May works{Enter}8. June{Enter}- one{Enter}- two')
  expect(text()).toBe('1. Rent\n2. Keys\n7. May works\n8. June\n- one\n- two')

  editor.commands.clearContent()
  await userEvent.keyboard('1. Rent{Enter}2. Keys{Enter}- front{Enter}- back{Enter}3. Date{Enter}- noon{Enter}{Enter}')
  await userEvent.keyboard('4. Car{Enter}- red{Enter}{Enter}See you')
  expect(text()).toBe('1. Rent\n2. Keys\n- front\n- back\n3. Date\n- noon\n4. Car\n- red\nSee you')

  editor.commands.clearContent()
  await userEvent.keyboard('1. Roof{Enter}- slate{Enter}2. Walls{ArrowUp}{End}{Enter}{Enter}2. Cellar')
  expect(text()).toBe('1. Roof\n- slate\n2. Cellar\n3. Walls')
})

test.each([
  ['1. bus{Enter}b{Enter}museum{ArrowUp}{End}{Backspace>2/} at 9', '1. bus at 9\n2. museum'],
  ['1. bus{Enter}{Enter}so{Home}{Enter}{ArrowUp}{Backspace} at 9', '1. bus at 9\nso'],
  ['1. bus{Enter}- a{Enter}b{Enter}c{Enter}2. museum{ArrowUp>2/}{End}{Backspace>2/}.', '1. bus\n- a.\n- c\n2. museum'],
  ['1. bus{Enter}- a{Enter}b{Enter}2. museum{ArrowUp>2/}{End}{Backspace>2/}.', '1. bus.\n- b\n2. museum'],
  ['1. a{Enter}b{Enter}c{Enter}d{ArrowUp}{Home}{Backspace}, ', '1. a\n2. b, c\n3. d'],
  ['1. a{Enter}b{Enter}- x{Enter}y{Enter}3. c{ArrowUp>3/}{End}{Backspace>2/}.', '1. a.\n- x\n- y\n2. c'],
  ['1. a{Enter}b{Enter}{Backspace}c', '1. a\n2. b\nc'],
  ['1. a{Enter}{Tab}- x{Enter}y{Enter}2. b', '1. a\n- x\n- y\n2. b'],
  ['1. a{Enter}- x{Enter}2. b{ArrowUp>2/}{End}{Enter}- w', '1. a\n- w\n- x\n2. b'],
  ['Hi{Enter}1. a{Enter}- x{Enter}2. b{ArrowUp>3/}{End}{Delete}!', 'Hi!a\n- x\n1. b'],
  ['Hi{Enter}{Enter}1. a{Enter}- x{Enter}2. b{ArrowUp>3/}{Delete}!', 'Hi\n1. !a\n- x\n2. b'],
  ['1. a{Enter}- x{Enter}2. b{Enter}- y{ArrowUp}{Home}{Backspace}{Enter}2. ', '1. a\n- x\n2. b\n- y'],
  ['1. a{Enter}- x{Enter}2. b{ArrowUp>2/}{End}{Backspace>2/}1. c', '1. c\n- x\n2. b'],
  ['1. a{Enter}b{Enter}c{ArrowUp>2/}{End}{Enter>2/}so{Enter}2. d', '1. a\nso\n2. d\n3. b\n4. c'],
  ['1. a{Enter}b{Enter}c{ArrowUp>2/}{End}{Enter>2/}so{Backspace>3/}{Enter}d', '1. a\n2. d\n3. b\n4. c'],
  ['1. a{Enter}- x{Enter}y{Backspace>2/}!', '1. a\n- x!'],
  ['1. a{Enter}b{Enter}c{Enter}d{ArrowUp>2/}{Shift>}{Tab}{/Shift}', '1. a\nb\n2. c\n3. d'],
  ['1. a{Enter}{Enter}{Enter}1. b{ArrowUp}{Delete}', '1. a\n2. b'],
  ['18. a{Enter}1. b{Enter}c', '18. a\n1. b\n2. c'],
  ['1. a{Enter}{Enter}2. b{Enter}{Enter}1. c', '1. a\n2. b\n1. c'],
  ['12. May{Enter}13. May{Enter}14. May{ArrowUp}{End}{Shift>}{Home}{/Shift}{Backspace>2/}', '12. May\n14. May'],
  ['1. a{Enter}b{Enter}12. May{Enter}{ArrowUp>2/}{End}{Backspace>3/}', '1. a\n12. May'],
  ['1. ab{Enter}c{ArrowUp}{End}{ArrowLeft}{Enter}- x', '1. a\n- xb\n2. c'],
  ['1. ab{Enter}c{ArrowUp}{End}{ArrowLeft}{Enter}{Tab}- x', '1. a\n- xb\n2. c'],
  ['1. a{Enter}{Enter}so{Enter}2. c{Enter}d{ArrowUp>2/}{ArrowUp}{End}{Enter}b', '1. a\n2. b\nso\n3. c\n4. d'],
  ['1. a{Enter}3. b{Enter}4. c{ArrowUp>3/}{End}{Enter}{Backspace>2/}!', '1. a!\n3. b\n4. c'],
  ['1. a{Enter}- x{Enter}y{ArrowUp>2/}{End}{Enter}{Tab}w', '1. a\n- w\n- x\n- y'],
  ['1. a{Enter}b{Enter}c{ArrowUp}{End}{Enter>2/}y{ArrowUp>3/}{End}{Enter>2/}x', '1. a\nx\n2. b\ny\n3. c'],
  [
    '1. a{Enter}{Enter}x{Enter}2. c{Enter}{Enter}y{Enter}3. d{ArrowUp>3/}{End}{Enter}2. b{Enter>2/}z',
    '1. a\nx\n2. b\nz\n3. c\ny\n4. d',
  ],
])('points and dashes that are put in or taken out leave the others where they are: %s', async (keys, expected) => {
  const { text } = openForTyping()
  await userEvent.keyboard(keys)
  expect(text()).toBe(expected)
})

test('lines that are pasted into a list are points of it', async () => {
  const { editor, text } = openForTyping()
  await userEvent.keyboard('- Wine{Enter}')
  editor.view.pasteText('Prosecco\n\n- Water\n• Beer')
  await userEvent.keyboard(' and{Enter}')
  editor.view.pasteHTML('<p>Tea</p><p>Gin<br><b>Rum</b></p>')
  await userEvent.keyboard('{Enter}')
  editor.view.pasteHTML('<span>Ale</span><br><span>Milk</span>')
  expect(text()).toBe('- Wine\n- Prosecco\n- Water\n- Beer and\n- Tea\n- Gin\n- Rum\n- Ale\n- Milk')
})

/** A point of a word processor, such as "2 b) Price" with its level, or a paragraph between the points. */
const wordLine = (line: string) => {
  const [, level, marker, text] = /^(\d) (\S+) (.*)/.exec(line) ?? []
  if (!level) return `<p class=MsoNormal style='mso-list:none'>${line}<o:p></o:p></p>`
  return `<p class=MsoListParagraphCxSpMiddle style='text-indent:-.25in;mso-list:l0 level${level} lfo1'><![if !supportLists]><span
    style='font-family:Wingdings'><span style='mso-list:Ignore'>${marker}<span style='font:7.0pt "Times New Roman"'>&nbsp;&nbsp;
    </span></span></span><![endif]>${text}<o:p></o:p></p>`
}
test.each([
  ['Hi{Enter}', ['1 1. a', '1 2. b', 'so', '1 3) c', '1 · d'], 'Hi<ol>(a)(b)</ol>so<ol start="3">(c)</ol><ul>(d)</ul>'],
  ['Hi{Enter}', ['1 1. a', '2 ü x', '3 § y', '2 o z', '1 2. b'], 'Hi<ol>(a<ul>(x<ul>(y)</ul>)(z)</ul>)(b)</ol>'],
  [
    'Hi{Enter}',
    ['2 o x', '1 2. b', '2 2.1 y', '1 3. c'],
    'Hi<ul>(x)</ul><ol start="2">(b)</ol>2.1&nbsp;&nbsp; y<ol start="3">(c)</ol>',
  ],
  [
    'Hi{Enter}',
    ['1 1. a', '2 a. x', '3 i) y', '3 ii) z'],
    'Hi<ol>(a<ol type="a">(x<ol type="i">(y)(z)</ol>)</ol>)</ol>',
  ],
  ['Hi{Enter}', ['1 b) a', '2 1.2 b'], 'Hib)&nbsp;&nbsp; a1.2&nbsp;&nbsp; b'],
  ['1. a{Enter}', ['1 1. b', '2 o x', '1 2. c'], '<ol>(a)(b<ul>(x)</ul>)(c)</ol>'],
  ['- a{Enter}', ['1 1. b', '1 2. c'], '<ul>(a)(b)(c)</ul>'],
  ['Hi', ['1 1. b', '1 2. c'], 'Hi<ol>(b)(c)</ol>'],
])('after "%s", the list %j of a word processor is pasted as one', async (keys, lines, expected) => {
  const { editor } = openForTyping()
  await userEvent.keyboard(keys)
  editor.view.pasteHTML(lines.map(wordLine).join('\n\n'))
  const html = editor.getHTML().replaceAll(/<\/?p>| style="[^"]*"/g, '')
  expect(html.replaceAll('<li>', '(').replaceAll('</li>', ')')).toBe(expected)
})

test('points that a word processor in the browser copies as lists of their own are pasted as one', () => {
  const { editor } = open('')
  const lines = ['1 ol a', '2 ol x', '2 ol y', '1 ol b', '2 ul z', '- so', '2 ul c', '1 ul d'].map(line => {
    const [level, tag, text] = line.split(' ')
    if (level === '-') return `<div><p>${tag}</p></div>`
    const style = tag === 'ol' && level === '2' ? 'list-style-type: lower-alpha' : ''
    return `<div><${tag}><li data-aria-level="${level}" style="${style}"><p>${text}</p></li></${tag}></div>`
  })
  editor.view.pasteHTML(lines.join(''))
  const html = editor.getHTML().replaceAll(/<\/?p>| style="[^"]*"/g, '')
  expect(html.replaceAll('<li>', '(').replaceAll('</li>', ')')).toBe(
    '<ol>(a<ol type="a">(x)(y)</ol>)(b<ul>(z)</ul>)</ol>so<ul>(c)(d)</ul>',
  )
})

test('copied lines of one paragraph are pasted as lines that can be marked by themselves', () => {
  const { editor } = open('<p>from to</p>')
  editor.commands.setTextSelection(6)
  editor.view.pasteHTML('<b>Oslo</b><br>Bergen')
  editor.view.pasteHTML('<div>9<br><br>10</div>')
  expect(editor.getHTML()).toBe('<p>from <strong>Oslo</strong></p><p>Bergen9</p><p></p><p>10to</p>')
})

test('a line that is put between those of one paragraph leaves them as they are', async () => {
  const { editor } = openForTyping()
  editor.commands.setContent('<p>When?<br>Where?<br>Who?</p>')
  editor.commands.setTextSelection(6)
  await userEvent.keyboard('{Enter}- noon{ArrowDown}{End}{Enter}here')
  expect(editor.getHTML()).toBe('<p>When?</p><ul><li><p>noon</p></li></ul><p>Where?</p><p>here</p><p>Who?</p>')
})

test('letters of a list show as the recipient will see them', () => {
  const { editor } = openForTyping()
  editor.view.pasteHTML('<ol type="A"><li>a</li><li>b</li></ol>')
  // The page's style sheet has numbers for every list.
  expect(editor.view.dom.querySelector('ol')!.style.listStyleType).toBe('upper-alpha')
})

test.each([
  ['*- rent*, heat', '<ul>(<b>rent</b>, heat)</ul>'],
  ['*1. rent*, heat', '<ol>(<b>rent</b>, heat)</ol>'],
  ['- roof{Enter}*{Tab}rent*, heat', '<ul>(roof<ul>(<b>rent</b>, heat)</ul>)</ul>'],
  ['- roof{Enter}*{Enter}rent*, heat', '<ul>(roof)</ul><b>rent</b>, heat'],
  ['*rent{Backspace>4/}heat*, light', '<b>heat</b>, light'],
])(
  'bold stays on while its line is empty, also when that becomes a point or ceases to be one: %s',
  async (keys, expected) => {
    const { editor } = openForTyping()
    await userEvent.keyboard(keys.replaceAll('*', '{Control>}b{/Control}'))
    const html = editor
      .getHTML()
      .replaceAll(/<\/?p>/g, '')
      .replaceAll('strong>', 'b>')
    expect(html.replaceAll('<li>', '(').replaceAll('</li>', ')')).toBe(expected)
  },
)

test('a price list and a form keep their signs', async () => {
  const { text } = openForTyping()
  await userEvent.keyboard('> 20 guests: 38 EUR{Enter}+ 5 EUR for coffee{Enter}# 3 is the hall{Enter}-----{Enter}')
  await userEvent.keyboard('___ yes   ___ no{Enter}Date: __.__.____')
  expect(text()).toBe(
    '> 20 guests: 38 EUR\n+ 5 EUR for coffee\n# 3 is the hall\n-----\n___ yes   ___ no\nDate: __.__.____',
  )
})

test('signs between spaces are no format', async () => {
  const { editor, text } = openForTyping()
  await userEvent.keyboard('3 * 4 * 2 is *new*')
  editor.view.pasteText(' or 12 * 40 * 2')
  expect(text()).toBe('3 * 4 * 2 is new or 12 * 40 * 2')
})

test('a channel without formats keeps what is typed, also when it was chosen later', async () => {
  let isPlain = false
  const editor = createEditor({ html: '', className: '', placeholder: () => '', isPlain: () => isPlain, onChange() {} })
  onTestFinished(() => editor.destroy())
  editor.view.dom.style.whiteSpace = 'pre-wrap'
  document.body.append(editor.view.dom)
  isPlain = true
  editor.view.focus()
  await userEvent.keyboard('# 12 is the room, **please** ring{Enter}1. ')
  paste(editor, '<i>Mary </i>', 'Mary ')
  editor.view.pasteHTML('has the <a href="https://x.example/">plan</a>')
  expect(docProseText(editor.state.doc)).toBe(
    '# 12 is the room, **please** ring\n1. Mary has the plan (https://x.example/)',
  )
})

test('a pasted name with an initial is no list, and is undone by itself', async () => {
  const { editor, text } = openForTyping()
  await userEvent.keyboard('Ask ')
  paste(editor, '', 'V. Holt')
  expect(text()).toBe('Ask V. Holt')
  editor.commands.undo()
  expect(text()).toBe('Ask')
  // So is a deletion.
  await userEvent.keyboard('her now{Shift>}{ArrowLeft>4/}{/Shift}{Delete}')
  expect(text()).toBe('Ask her')
  editor.commands.undo()
  expect(text()).toBe('Ask her now')
})

const ROW = '<span>Morel</span><a href="https://x.example/">2019</a><b>24.50 net</b>'
test.each([
  ['€ 50,000<sup>1</sup> for 10 m<sup>2</sup> of H<sub>2</sub>O<sup>[3]</sup>', '', '€ 50,000¹ for 10 m² of H₂O[3]'],
  [
    '€ 24<sup>99*</sup>, 18<sup>.50</sup>, 9<span style="vertical-align:super">75 €</span>',
    '',
    '€ 24⁹⁹*, 18.50, 9⁷⁵ €',
  ],
  ['<span style="white-space: pre-wrap">Wine\nWater\nBeer</span>', '', 'Wine\nWater\nBeer'],
  ['<p>Wine</p><p><o:p>&nbsp;</o:p></p><p>Water</p>', '', 'Wine\n\nWater'],
  [ROW, 'Morel\n2019\n24.50 net', 'Morel\u20032019\u200324.50 net'],
  [
    `<div style="display:flex"><b>Single:</b><i>€ 10</i><i>€</i><i>9</i><sup>50</sup></div><p><i>1</i><i>.</i><i>299</i><i>,-</i></p>
    <p>Wine (<b>2019</b>), <b>red</b>, dry</p>
    <p><b style="display: block;">Hall</b>Street 1</p><dl><dt>From</dt><dd>12</dd><dt>To</dt><dd>14</dd></dl>`,
    'Single:\n€ 10\n€\n9\n50\n1\n.\n299\n,-\nWine (\n2019\n),\nred\n, dry\nHall\nStreet 1\nFrom\n12\nTo\n14',
    'Single:\u2003€ 10\u2003€9⁵⁰\n1.299,-\nWine (2019), red, dry\nHall\nStreet 1\nFrom\n12\nTo\n14',
  ],
  [
    `<table><tr><td>08:15<br>Oslo</td><td>10:05<br>Bergen</td></tr><tr><td>Suite<br></td><td>€ 90<br>a night</td></tr></table>`,
    '',
    '08:15\nOslo\n10:05\nBergen\nSuite\u2003€ 90\na night',
  ],
  [
    `<div>${ROW}</div><p>Por<i>to</i><br>18.00</p>`,
    'MOREL\n2019\n24.50 net\nPorto\n18.00',
    'Morel\u20032019\u200324.50 net\nPorto\n18.00',
  ],
  [
    `<table><col><col style="display:none"><col><tr><td colspan="3">Wines</td></tr><tr><td>Morel</td><td>12.10</td><td>24.50</td></tr>
    <tr style="display:none"><td>Secret</td></tr><tr><td>Porto</td><td></td><td style="display:none">9</td></tr></table>`,
    'Morel\t24.50',
    'Wines\nMorel\u200324.50\nPorto',
  ],
])('pasted figures stay apart, and hidden ones away: %s', (html, plain, lines) => {
  const { editor, text } = open('')
  paste(editor, html, plain)
  expect(text()).toBe(lines)
})

test.each([
  '<span style="text-decoration-line: line-through">€ 14</span> € 11',
  '<table><tr><td style="text-decoration:line-through">€ 14</td><td>€ 11</td></tr></table>',
  '<style>.x {text-decoration:line-through}</style><table><tr><td class=x>€ 14</td><td>€ 11</td></tr></table>',
  '<table><tr><td style="font-weight:700">€ 14</td><td>€ 11</td></tr></table>',
])('a struck-out or bold price stays so when it is pasted: %s', html => {
  const { editor } = open('')
  editor.view.pasteHTML(html)
  expect(editor.view.dom.querySelector('s, strong')?.textContent).toBe('€ 14')
})

const PAGE = 'https://x.example/2026'
test.each([
  [PAGE, `${PAGE}?customer=451`, ' for you', `${PAGE} for you`, `${PAGE}?customer=451`],
  [PAGE, PAGE, ',and{ArrowLeft>3/} ', `${PAGE}, and`, PAGE],
  ['ann@x.example', `${PAGE}?to=ann`, ', or', 'ann@x.example, or', `${PAGE}?to=ann`],
  ['the plan', PAGE, '{Backspace}ce', 'the place', PAGE],
  ['https://x.exam…', PAGE, '{ArrowLeft}{Backspace}', 'https://x.exa…', PAGE],
  [PAGE, PAGE, '{Backspace}7, or', 'https://x.example/2027, or', undefined],
  [PAGE, PAGE, '/prices', `${PAGE}/prices`, undefined],
  [PAGE, PAGE, '{ArrowLeft>2/}{Backspace}1', 'https://x.example/2126', undefined],
  ['www.x.example/2026', PAGE, '{Backspace}7', 'www.x.example/2027', undefined],
  ['ann@x.org', 'mailto:ann@x.org', '{Backspace>3/}net ', 'ann@x.net', undefined],
  [PAGE, PAGE, '{Shift>}{Home}{/Shift}the plan', 'the plan', undefined],
])('a link that reads %s, to %s, ends once that is corrected: %s', async (text, href, keys, ...sent) => {
  const opened = openForTyping()
  opened.editor.view.pasteHTML(`<a href="${href}">${text}</a>`)
  await userEvent.keyboard(keys)
  expect([opened.text(), opened.editor.view.dom.querySelector('a')?.getAttribute('href')]).toEqual(sent)
})

test.each([
  `<a href="${PAGE}" style="text-decoration: underline">the plan</a>`,
  `<u><a href="${PAGE}">the plan</a></u>`,
  `<style>a:link {text-decoration:underline}</style><p>See <a href="${PAGE}"><b>the plan</b></a></p>`,
  `<a href="${PAGE}" style="text-decoration:none"><span style="text-decoration:underline">the plan</span></a>`,
])('what is typed behind a pasted link is not underlined: %s', async html => {
  const { editor } = openForTyping()
  editor.view.pasteHTML(html)
  await userEvent.keyboard(' soon{Enter}Bye')
  expect([editor.view.dom.querySelector('u'), editor.view.dom.querySelector('a')?.textContent]).toEqual([
    null,
    'the plan',
  ])
})

test('a single question copied from a list is a line of its own', async () => {
  const { editor } = openForTyping()
  for (const question of ['Who?', '<p>When?</p>']) {
    editor.view.pasteHTML(`<meta charset="utf-8"><ol><li>${question}</li></ol>`)
    await userEvent.keyboard('{Enter}Me{Enter}')
  }
  expect(editor.getHTML()).toBe('<p>Who?</p><p>Me</p><p>When?</p><p>Me</p><p></p>')
})

test.each([
  '<ul><li><p>Jonas: rack</p></li><li></li></ul>',
  '<p>Jonas: rack</p><ul></ul>',
  '<h2>Jonas: rack</h2><blockquote><div></div></blockquote>',
  '<div>Jonas: rack</div><div><br></div>',
])('a line marked by a triple click is pasted without the start of the next one: %s', async html => {
  const { editor, text } = openForTyping()
  await userEvent.keyboard('- Petra: keys{Enter}')
  editor.view.pasteHTML(html)
  await userEvent.keyboard(', late{Enter}Tom{Enter}{Enter}Do ""{ArrowLeft}')
  editor.view.pasteHTML(html)
  await userEvent.keyboard(' now')
  expect(text()).toBe('- Petra: keys\n- Jonas: rack, late\n- Tom\nDo "Jonas: rack now"')
})

test('copied words keep the space at their ends', async () => {
  const { editor, text } = openForTyping()
  await userEvent.keyboard('Tell')
  editor.view.pasteHTML(
    '<meta charset="utf-8"><span> Mr\n  <b>Lund</b><img alt="🙂" src="blob:x"><span> </span></span>\n',
  )
  await userEvent.keyboard('today (')
  // As a word processor copies them.
  editor.view.pasteHTML(
    '<html><head>\n<meta charset="utf-8">\n<style>\np {margin:0}\n</style>\n</head>\n<body>\n<!--StartFragment--><span>at\nnoon</span><!--EndFragment-->\n</body>\n</html>',
  )
  editor.view.pasteText(' or 1\r\n')
  await userEvent.keyboard(')')
  expect(text()).toBe('Tell Mr Lund🙂 today (at noon or 1)')
})

test('what is typed behind a pasted text is as before', async () => {
  const { editor } = openForTyping()
  editor.view.pasteHTML('<style>h1 {font-weight:600}</style><h1>Moorings<span style="font-weight:500"> are</span></h1>')
  await userEvent.keyboard(' close{Enter}{Control>}b{/Control}Fees: ')
  paste(editor, '', '12')
  await userEvent.keyboard(' EUR')
  expect(editor.getHTML()).toBe('<h1><strong>Moorings</strong> are close</h1><p><strong>Fees: 12 EUR</strong></p>')
})

test('without formats, the address of a link stands behind its text', () => {
  const { editor, text } = open(`<p>See <a href="${PAGE}">the <b>plan</b></a> or <a href="${PAGE}">${PAGE}</a>.</p>`)
  writeOutLinks(editor)
  expect([text(), editor.view.dom.querySelector('a')]).toEqual([`See the plan (${PAGE}) or ${PAGE}.`, null])
})

test('words that were given a link stay when the next ones are typed', async () => {
  const { editor, text } = openForTyping()
  await userEvent.keyboard('Register here')
  editor.commands.setTextSelection({ from: 10, to: 14 })
  applyLink(editor, 'https://x.example/')
  await userEvent.keyboard(' soon')
  expect(text()).toBe('Register here soon')
  expect(editor.view.dom.querySelector('a')?.textContent).toBe('here')
})

const POINTS = ['Morel', 'Quinta', 'Porto'].map(wine => `<li><p>${wine}</p></li>`)
test.each([
  ['<h2>Red</h2>|<p>Morel</p>|<p>Porto</p>|<h2>White</h2>', 'Porto'],
  ['|<h2>White</h2>|<p>Porto</p>|<p>Bye</p>', 'Porto'],
  ['|<p>Hi</p>|<p>Call me</p>|<ul><li><p>Porto</p></li></ul>', 'Call me'],
  [`<ol>|${POINTS[0]}${POINTS[1]}|${POINTS[2]}|</ol><p>Bye</p>`, 'Porto'],
  [`<ol>|${POINTS[0]}|${POINTS[1]}|${POINTS[2]}</ol>`, 'Quinta'],
])('a line that is moved up leaves the others as they are: %s', (html, line) => {
  const [start, above, moved, end] = html.split('|')
  const { editor } = open(html.replaceAll('|', ''))
  const { view } = editor
  const placeOf = (text: string) => {
    let place = 0
    editor.state.doc.descendants((node, at) => void (node.text === text && (place = at)))
    return place
  }
  const from = placeOf(line)
  // As by Shift and the arrow down.
  const to = Selection.near(editor.state.doc.resolve(from + line.length + 1)).from
  editor.commands.setTextSelection({ from, to })
  const { dom } = view.serializeForClipboard(editor.state.selection.content())
  editor.commands.deleteSelection()
  editor.commands.setTextSelection(placeOf(/>(\w+)</.exec(above!)![1]!))
  view.pasteHTML(dom.innerHTML)
  expect(editor.getHTML()).toBe(`${start}${moved}${above}${end}`)
})

test.each([
  ['<h2>Porto</h2>', '<p>Portois dry</p>'],
  ['<ul><li>Porto</li></ul>', '<p>Portois dry</p>'],
  ['<h2>Porto</h2><br class="Apple-interchange-newline">', '<h2>Porto</h2><p>is dry</p>'],
])('a line before which %s is pasted stays as it is', (html, lines) => {
  const { editor } = open('<p>is dry</p>')
  editor.commands.setTextSelection(1)
  editor.view.pasteHTML(html)
  expect(editor.getHTML()).toBe(lines)
})

test('a line taken by a triple click stays one before another, and joins the words of a line', async () => {
  const { editor } = openForTyping()
  await userEvent.keyboard('Porto{Enter}- Morel')
  await userEvent.tripleClick(editor.view.dom.querySelector('li p')!)
  const { dom } = editor.view.serializeForClipboard(editor.state.selection.content())
  editor.commands.setTextSelection(1)
  editor.view.pasteHTML(dom.innerHTML)
  editor.commands.setTextSelection(editor.state.doc.content.size - 3)
  editor.view.pasteHTML(dom.innerHTML)
  expect(editor.getHTML()).toBe('<ul><li><p>Morel</p></li></ul><p>Porto</p><ul><li><p>MorelMorel</p></li></ul>')
})

test('a dash taken by a triple click is put in before another one, or before a point, without an empty one', async () => {
  const { editor, text } = openForTyping()
  await userEvent.keyboard('1. Trench{Enter}- length{Enter}- width{Enter}2. Voltage{Enter}Price')
  await userEvent.tripleClick(editor.view.dom.querySelector('li li:last-child p')!)
  const { dom } = editor.view.serializeForClipboard(editor.state.selection.content())
  await userEvent.keyboard('{ArrowLeft}{ArrowUp}{Home}')
  editor.view.pasteHTML(dom.innerHTML)
  expect(text()).toBe('1. Trench\n- width\n- length\n- width\n2. Voltage\n3. Price')
  await userEvent.keyboard('{ArrowDown>3/}{Home}')
  editor.view.pasteHTML(dom.innerHTML)
  expect(text()).toBe('1. Trench\n- width\n- length\n- width\n2. Voltage\n3. width\n4. Price')
})

test('Tab indents a point at its start alone', async () => {
  const { editor } = openForTyping()
  await userEvent.keyboard('- Red{Enter}White')
  const press = () => editor.view.dom.dispatchEvent(new KeyboardEvent('keydown', { key: 'Tab', cancelable: true }))
  expect([press(), editor.commands.setTextSelection(10) && press()]).toEqual([true, false])
})

test('what a recipient could not see is not pasted', () => {
  const { editor } = open('')
  editor.view.pasteHTML(`<a href="${location.origin}/dashboard/profile/1">Ann</a>`)
  editor.view.pasteHTML(
    '<p>Pump<span class=MsoCommentReference>[R1]</span></p><div style="mso-element:comment-list">Ask more</div>',
  )
  editor.view.pasteHTML('<a href="/here">a</a><a href="https://x.example/">b</a><img src="blob:x"><img src="data:,">')
  const { dom } = editor.view
  expect([dom.querySelectorAll('img[src]').length, dom.querySelector('a')?.textContent]).toEqual([1, 'b'])
  expect(dom.textContent).toBe('AnnPumpab')
})
