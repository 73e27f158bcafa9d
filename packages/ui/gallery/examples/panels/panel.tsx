/*
 * Shows a panel of labelled rows and a panel without a header.
 */
import { useState } from 'react'
import { Input } from '../../../src/forms/input.tsx'
import { SegmentedControl } from '../../../src/forms/segmented-control.tsx'
import { Switch } from '../../../src/forms/switch.tsx'
import { PanelRow } from '../../../src/panels/panel-row.tsx'
import { Panel } from '../../../src/panels/panel.tsx'

/**
 * Each htmlFor has to equal its control's id to tie the label to it. The gallery test renders the
 * whole catalogue into one page, so the ids must be unique there too. The Length row needs no
 * htmlFor, as its control carries its own ariaLabel.
 */
export const WithHeader = () => (
  <Panel title="Calendar" description="How your day appears to people who ask for a meeting.">
    <PanelRow label="Name" htmlFor="panel-name" description="Shown in invitations.">
      <Input id="panel-name" defaultValue="Ada Lovelace" />
    </PanelRow>
    <PanelRow label="Length">
      <Lengths />
    </PanelRow>
    <PanelRow label="Weekends" htmlFor="panel-weekends">
      <Switch id="panel-weekends" />
    </PanelRow>
  </Panel>
)

export const BodyAlone = () => (
  <Panel>
    <PanelRow>
      <p className="type-secondary text-ink-2">A row without a label belongs to its content alone.</p>
    </PanelRow>
    <PanelRow>
      <p className="type-secondary text-ink-2">And another one.</p>
    </PanelRow>
  </Panel>
)

/**
 * With the state in a component of its own, a choice renders this control again and not the panel.
 * The starting "30" must be an id among the options; "15" becomes the option labelled "15 min".
 */
function Lengths() {
  const [value, setValue] = useState('30')
  const options = ['15', '30', '60'].map(id => ({ id, label: `${id} min` }))
  return <SegmentedControl variant="pills" ariaLabel="Length" options={options} value={value} onChange={setValue} />
}
