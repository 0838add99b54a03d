/*
 * Lets the user choose which events are pushed to the chats and send a test message. The switches
 * write into the local settings handed in as props, and the test sends the connectors built from
 * those same settings, so it can try changes made here. The connection states come from the
 * connectors store and decide which platforms the test offers.
 */
import { useState } from 'react';
import { messageOf } from '../../../common/errors';
import {
  CONNECTOR_PLATFORMS,
  type ConnectorPlatform,
  type ConnectorSettings,
  mergeConnectorSettings,
} from '../../../common/settings';
import { useTranslation } from '../../language';
import { BellIcon, Button, FieldGroup, Notice, Select, Switch } from '../../widgets';
import { Card, Row } from '../Card';
import type { SectionProps } from '../sections/SectionProps';
import { statusOf, useConnectorsStore } from './useConnectorsStore';

/**
 * The order here is the order of the rows; the second entry is the end of a text key.
 */
const EVENTS: [keyof ConnectorSettings['push'], labelKey: string][] = [
  ['scheduledTaskCompleted', 'scheduledTask'],
  ['mediaTaskCompleted', 'mediaTask'],
  ['approvalGatePending', 'approval'],
  ['orchestratorRunFinished', 'orchestratorRun'],
];

/**
 * Codes of a refused test and the texts for them. Two codes share one text, and a code that is not
 * listed is shown as it came.
 */
const REFUSALS: Record<string, string> = {
  NO_ALLOWLIST: 'noAllowlist',
  NO_TEST_TARGETS: 'noAllowlist',
  NO_CONNECTED_PLATFORM: 'notConnected',
};

/** Of what the chats are told, and a notice to try it with. */
export function PushCard({ localSettings, setLocalSettings }: SectionProps) {
  const { t } = useTranslation();
  // The connectors may be missing from the settings; the merge yields a push object to read from
  // in that case too.
  const { push } = mergeConnectorSettings(localSettings.connectors);
  const text = (key: string) => t(`settings.connectors.push.${key}`);

  function switchEvent(change: Partial<ConnectorSettings['push']>) {
    // Starts from the settings given to the updater and not from those of this render, so that a
    // second quick switch keeps the first. Spreading current and its push part preserves the
    // platforms and the other events.
    setLocalSettings((settings) => {
      const current = mergeConnectorSettings(settings.connectors);
      return { ...settings, connectors: { ...current, push: { ...current.push, ...change } } };
    });
  }

  return (
    <Card icon={<BellIcon />} title={text('title')} text={text('hint')}>
      {EVENTS.map(([event, labelKey]) => (
        <Row key={event} label={text(labelKey)}>
          <Switch
            label={text(labelKey)}
            checked={push[event]}
            onChange={(isOn) => switchEvent({ [event]: isOn })}
          />
        </Row>
      ))}
      <PushTest connectors={localSettings.connectors} />
    </Card>
  );
}

function PushTest({ connectors }: { connectors?: ConnectorSettings }) {
  const { t } = useTranslation();
  const { status, buildConnectorsForSave } = useConnectorsStore();
  // What the user picked last, which may no longer be on offer; the select shows the value derived
  // below.
  const [chosen, setChosen] = useState<ConnectorPlatform | 'all'>('all');
  const [result, setResult] = useState<{ isGood: boolean; text: string }>();
  const [isSending, setIsSending] = useState(false);
  const text = (key: string, values?: Record<string, string | number>) =>
    t(`settings.connectors.push.${key}`, values);

  // Serves both the choice of platforms and the request, so what is offered matches what is
  // tested.
  const shown = buildConnectorsForSave(connectors);
  // A platform that is still connecting or has an error stays eligible; only disabled and
  // disconnected ones drop out.
  const eligible = CONNECTOR_PLATFORMS.filter(
    (platform) => shown[platform].enabled && statusOf(status, platform) !== 'disconnected',
  );
  const connected = eligible.filter((platform) => statusOf(status, platform) === 'connected');
  // One that went away meanwhile cannot stay chosen, and a single one needs no choice.
  const [only] = eligible;
  const isThere = chosen !== 'all' && eligible.includes(chosen);
  // Derived at each render, without touching chosen. If 'feishu' was picked and goes away, the
  // value becomes 'telegram' as the only one left; once both are back, 'feishu' is selected again.
  // With none eligible it is the empty option.
  const value = !only ? '' : eligible.length === 1 ? only : isThere ? chosen : 'all';

  async function send() {
    setIsSending(true);
    // Takes the old notice away, so it cannot pass for the answer to this test.
    setResult(undefined);
    // 'all' means those connected now, while a single choice is sent whatever its state. With
    // telegram connected and feishu in error, 'all' sends to telegram alone, but picking feishu
    // still tries feishu.
    const platforms = value === 'all' || value === '' ? connected : [value];
    try {
      const answer = await appBridge.connector.testPush({ connectors: shown, platforms });
      if (answer.success) {
        const { sentCount: count, error } = answer.data;
        // An error beside a success means that only some messages went out. It keeps the success
        // tone, and the text names both count and error.
        setResult({
          isGood: true,
          text: error ? text('testPartial', { count, error }) : text('testSuccess', { count }),
        });
      } else {
        const refusal = REFUSALS[answer.error];
        setResult({ isGood: false, text: refusal ? text(refusal) : answer.error || text('testFailed') });
      }
    } catch (error) {
      // For a call that failed altogether, unlike a refusal, which comes back as an answer.
      setResult({ isGood: false, text: messageOf(error, text('testFailed')) });
    } finally {
      // Runs after a refusal or a throw too, so the button cannot stay locked.
      setIsSending(false);
    }
  }

  const titles: Record<ConnectorPlatform, string> = {
    telegram: t('settings.connectors.telegram.title'),
    feishu: t('settings.connectors.feishu.title'),
  };
  // These have to contain the derived value: the empty option only when nothing is eligible, 'all'
  // only from two platforms up. The rest follow the key order of titles.
  const options = [
    ...(only ? [] : [{ value: '' as const, label: text('notConnected') }]),
    ...(eligible.length > 1 ? [{ value: 'all' as const, label: text('platformAll') }] : []),
    ...(Object.keys(titles) as ConnectorPlatform[])
      .filter((platform) => eligible.includes(platform))
      .map((platform) => ({ value: platform, label: titles[platform] })),
  ];
  // With platforms eligible but none connected the button still works, and its title says that
  // there is no connection. The select ignores the empty option, so chosen never becomes empty.
  return (
    <>
      <div className="push-test">
        <FieldGroup label={text('platform')}>
          <Select
            label={text('platform')}
            value={value}
            options={options}
            disabled={!only}
            onChange={(next) => next && setChosen(next)}
          />
        </FieldGroup>
        <Button
          size="large"
          disabled={isSending || !only}
          title={connected.length === 0 ? text('notConnected') : undefined}
          onClick={send}
        >
          {text(isSending ? 'testing' : 'test')}
        </Button>
      </div>
      {result && <Notice tone={result.isGood ? 'success' : 'danger'}>{result.text}</Notice>}
    </>
  );
}
