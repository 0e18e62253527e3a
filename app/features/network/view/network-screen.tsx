/*
 * Shows the connection settings page: a proxy form where the settings capabilities include the
 * network, a plain sentence elsewhere. The form works on its own draft of switch, host and port,
 * taken from the hub's network settings, and those settings stay as they are until the button or a
 * field submits. Saving then checks the draft, stores it, drops the catalogue transport's context
 * and refreshes the hub, in that order. The page closes only when the hub isn't offline
 * afterwards.
 */
import { useState } from 'react';
import { useAppState } from '../../../app-state/hub-scope.tsx';
import { parseInteger } from '../../../base/json.ts';
import { ZvSpinner } from '../../../design/loading.tsx';
import { ZvToast } from '../../../design/toasts/toast.ts';
import { useViewContext } from '../../../design/use-view-context.tsx';
import { AppBar } from '../../../toolkit/controls/app-bar.tsx';
import { Button } from '../../../toolkit/controls/button.tsx';
import { Form } from '../../../toolkit/controls/form.tsx';
import { FormChecks } from '../../../toolkit/controls/form-checks.ts';
import { SwitchTile } from '../../../toolkit/controls/list-tile.tsx';
import { TextField } from '../../../toolkit/controls/text-field.tsx';
import { latinDigitsInput } from '../../../toolkit/controls/text-formatter.ts';
import { afterFrame } from '../../../toolkit/frames.ts';
import { useRoute } from '../../../toolkit/pages/page-stack-view.tsx';
import { useTask } from '../../../toolkit/use-task.tsx';
import { useSettingsCapabilities } from '../../settings/view/settings-capabilities.tsx';
import { isProxyHost, readProxyPort } from '../network-configuration.ts';
import styles from './network-screen.module.css';

/** Where the shopper chooses a proxy for the application's own connections. */
export function NetworkScreen() {
  const { network } = useSettingsCapabilities();
  return (
    <div className={styles.page}>
      <AppBar title="اتصال" />
      {network ? <ProxyForm /> : <p className={styles.nothing}>تنظیمی برای اتصال در این محیط وجود ندارد.</p>}
    </div>
  );
}

function ProxyForm() {
  const hub = useAppState();
  const { network } = hub;
  const context = useViewContext();
  const { route } = useRoute();
  // These initial values are taken on the first render alone, so a later change of the network
  // settings doesn't overwrite what is being typed.
  const [enabled, setEnabled] = useState(network.proxyEnabled);
  const [host, setHost] = useState(network.proxyHost);
  const [port, setPort] = useState(String(network.proxyPort));
  const [checks] = useState(() => new FormChecks());
  const [faults, setFaults] = useState({ host: false, port: false });

  /** Whether the choice is stored and leads to the shop. */
  const apply = async (): Promise<boolean> => {
    // With the proxy off, save doesn't check the port, so text that parseInteger can't read gets
    // here and is stored as 8080. The host is trimmed as it was for the check.
    await network.save(enabled, host.trim(), parseInteger(port) ?? 8080);
    // An open socket would still answer on the old way.
    hub.repository.catalogQueryTransport.invalidateContext();
    // The offline flag is read only once the refresh has ended, so that the answer rests on a try
    // made with the stored settings.
    await hub.refresh();
    return !hub.offline;
  };

  // A rejected apply counts as false: a failed save and an offline hub both end in the toast, with
  // the page and its draft still open.
  const [busy, tryOut] = useTask(async () => {
    if (await apply().catch(() => false)) route?.close();
    else ZvToast.show(context, 'ذخیره تنظیم اتصال انجام نشد. دوباره تلاش کنید.', { kind: 'error' });
  });

  const save = async () => {
    const found = {
      host: enabled && !isProxyHost(host.trim()),
      port: enabled && readProxyPort(port) === undefined,
    };
    // Set even when both are false, which clears the marks of an earlier attempt. With the switch
    // off both are false, because the fields that would show them aren't rendered.
    setFaults(found);
    if (found.host || found.port) afterFrame(() => checks.showFault());
    else await tryOut();
  };

  return (
    <Form checks={checks} className={styles.form}>
      <div className={styles.row}>
        <SwitchTile
          title="پروکسی HTTP"
          subtitle="فقط اتصال‌های داخل اپ"
          checked={enabled}
          onChange={setEnabled}
        />
      </div>
      {enabled && (
        <>
          <TextField
            label="آدرس پروکسی"
            dir="ltr"
            inputMode="url"
            autoComplete="off"
            autoCapitalize="off"
            autoCorrect="off"
            spellCheck={false}
            placeholder="proxy.example.com"
            formatters={[latinDigitsInput]}
            value={host}
            onChange={setHost}
            onSubmit={save}
            error={faults.host && 'نام میزبان یا IP معتبر وارد کنید'}
          />
          <TextField
            label="پورت"
            dir="ltr"
            inputMode="numeric"
            autoComplete="off"
            formatters={[latinDigitsInput]}
            value={port}
            onChange={setPort}
            onSubmit={save}
            error={faults.port && 'پورت باید بین ۱ و ۶۵۵۳۵ باشد'}
          />
          <p className={styles.note}>برای اتصال امن، فقط از پروکسی مورد اعتماد خودتان استفاده کنید.</p>
        </>
      )}
      <Button wide className={styles.save} icon={busy && <ZvSpinner size={20} />} busy={busy} onClick={save}>
        {busy ? 'در حال بررسی اتصال…' : 'ذخیره و بررسی اتصال'}
      </Button>
    </Form>
  );
}
