// The elements that stand on the map. `markers.css` styles them.

function createElement(tag: 'div' | 'span', className: string, attributes: Record<string, string> = {}) {
  // The class is set as a property, while the rest go through setAttribute because names such as
  // aria-label are attributes and not properties.
  const element = Object.assign(document.createElement(tag), { className })
  for (const [name, value] of Object.entries(attributes)) element.setAttribute(name, value)
  return element
}

export function createTileElement(label: string): HTMLElement {
  // A div takes no keyboard focus by itself, so the role and tabindex make the tile reachable and
  // announced as a button.
  const attributes = { role: 'button', tabindex: '0', 'aria-label': label }
  return createElement('div', 'zenqo-map-tile is-entering', attributes)
}

export const createPulseMarker = () => createElement('div', 'zenqo-map-pulse', { 'aria-hidden': 'true' })

export function createOriginElement(): HTMLElement {
  const element = createElement('div', 'zenqo-map-origin', { 'aria-hidden': 'true' })
  // The label has to stay last, because originLabelOf finds it by position.
  element.append(createElement('span', 'zenqo-map-origin-ring'), createElement('span', 'zenqo-map-origin-label'))
  return element
}

export const originLabelOf = (origin: HTMLElement) => origin.lastElementChild!

/** An origin that lies on a tile has neither ring nor name. */
export function setOriginState(origin: HTMLElement, state: { isPicked: boolean; hasRing: boolean; label: string }) {
  origin.classList.toggle('is-picked', state.isPicked)
  origin.classList.toggle('has-ring', state.hasRing)
  // The name shows only when the origin is both picked and ringed; otherwise the text is emptied,
  // so an old name can't linger.
  originLabelOf(origin).textContent = state.isPicked && state.hasRing ? state.label : ''
}
