/** The update window's whole page. The host calls its `renderUpdate`, and receives a click as a navigation. */
const PAGE = `<!doctype html>
<html lang="en">
  <meta charset="utf-8" />
  <meta
    http-equiv="content-security-policy"
    content="default-src 'none'; script-src 'nonce-zenqo'; style-src 'unsafe-inline'; base-uri 'none'; form-action 'none'"
  />
  <title>zenqo</title>
  <style>
    :root { color-scheme: light dark; --muted: #6b6b6b; --accent: #0a6cff; }
    @media (prefers-color-scheme: dark) { :root { --muted: #a0a0a0; } }
    [hidden] { display: none !important; }
    body { box-sizing: border-box; height: 100vh; margin: 0; padding: 28px 24px 20px; display: flex; flex-direction: column;
      font: 13px/1.45 system-ui, sans-serif; user-select: none; cursor: default; }
    h1 { margin: 0 0 6px; font-size: 17px; font-weight: 600; }
    p { margin: 0; color: var(--muted); }
    #work { display: flex; align-items: center; gap: 10px; margin-top: 18px; }
    progress { flex: 1; height: 6px; accent-color: var(--accent); }
    #percent { min-width: 34px; text-align: right; color: var(--muted); font-variant-numeric: tabular-nums; }
    footer { margin-top: auto; text-align: right; }
    button { padding: 6px 14px; border: 0; border-radius: 7px; background: var(--accent); color: #fff; font: inherit; font-weight: 500; }
    button:disabled { opacity: 0.5; }
    button:focus-visible { outline: 2px solid var(--accent); outline-offset: 2px; }
  </style>
  <div aria-live="polite" aria-atomic="true">
    <h1 id="headline">Checking for updates…</h1>
    <p id="detail"></p>
  </div>
  <div id="work" hidden><progress max="100" aria-labelledby="headline"></progress><span id="percent"></span></div>
  <footer><button id="action" hidden></button></footer>
  <script nonce="zenqo">
    const [headline, detail, work, percent, action] = ['headline', 'detail', 'work', 'percent', 'action'].map(id => document.getElementById(id))
    const bar = document.querySelector('progress')
    function renderUpdate(view) {
      headline.textContent = view.headline
      detail.textContent = view.detail
      work.hidden = !view.busy
      if (view.progress === null) bar.removeAttribute('value')
      else bar.value = view.progress
      percent.textContent = view.progress === null ? '' : view.progress + '%'
      action.hidden = view.action === null
      action.textContent = view.actionLabel
      action.disabled = view.disabled
      action.onclick = () => location.assign('app://zenqo/_update/' + view.action)
    }
  </script>
</html>`

export const UPDATE_PAGE_URL = `data:text/html;charset=utf-8,${encodeURIComponent(PAGE)}`
