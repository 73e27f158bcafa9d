import { scene } from './scene.ts'

const MARKDOWN = `# A heading

## A smaller one

### The smallest in use

A paragraph with **bold**, *italic*, ~~struck~~ and \`inline code\`.  
It has a hard line break, an entity (R&amp;D) and <b>raw HTML</b> that must stay harmless.

> A quotation,
> on two lines.

- A list
  - with a nested item
  - and another
- [x] a finished task
- [ ] an open one

1. First
2. Second

| Port | Berths | Ready |
|:--|--:|:-:|
| Bergen | 4 | yes |
| Rotterdam | 12 | in May |

\`\`\`sh
cp .env.example .env   # keep  these  spaces
\`\`\`

---

Safe links: [a page](https://example.com/report?year=2026), https://example.org/bare, www.example.net and [a mail](mailto:robin@example.com).

Unsafe ones: [a script](javascript:alert(1)), [a file](file:///etc/hosts), [with a password](https://user:secret@example.com/), [inline data](data:text/html,hello) and an image ![a tracker](https://example.com/pixel.png).

It costs $5, or $6 with delivery. Now six hundred words at once:

`

const SENTENCE = 'The ship lay at the quay and drew its power from the shore. '
const BURST = SENTENCE.repeat(Math.ceil(600 / SENTENCE.trim().split(' ').length)).trim()

export const proseScenes = [
  scene('prose', async turn => {
    const label = 'Choosing the words'
    const id = turn.step({ label, detail: 'Every element of markdown', state: 'active' })
    await turn.pause(800)
    turn.step({ id, label, detail: 'Every element of markdown', state: 'done' })
    await turn.say(MARKDOWN, 50)
    await turn.say(BURST, 0)
    await turn.pause(1500)
  }),
]
