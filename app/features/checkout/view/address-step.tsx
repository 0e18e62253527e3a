import type { JsonObject } from '../../../base/json.ts';
import { persianPhoneDisplay } from '../../../design/text/phone-numbers.ts';
import { Button } from '../../../toolkit/controls/button.tsx';
import { Card } from '../../../toolkit/controls/card.tsx';
import { Form } from '../../../toolkit/controls/form.tsx';
import type { FormChecks } from '../../../toolkit/controls/form-checks.ts';
import { Icon } from '../../../toolkit/controls/icon.tsx';
import { ListTile, SwitchTile } from '../../../toolkit/controls/list-tile.tsx';
import { AddressField } from '../../addresses/address-field.ts';
import { AddressFormField } from '../../addresses/view/address-form-field.tsx';
import { AddressLocationCard } from '../../addresses/view/address-location-card.tsx';
import styles from './address-step.module.css';
import { CheckoutHeading } from './checkout-heading.tsx';
import type { CheckoutScreenState } from './checkout-screen-state.ts';
import type { AddressRole } from './chosen-addresses.ts';

const contactKeys: readonly string[] = ['first_name', 'last_name', 'phone', 'email'];

interface StepProps {
  readonly state: CheckoutScreenState;
}

interface AddressProps extends StepProps {
  readonly of: AddressRole;
}

/** Where the order goes, and whom to call about it. */
export function AddressStep({ state, checks }: StepProps & { checks: FormChecks }) {
  const { differentAddress, busy } = state.checkout;
  return (
    <Form checks={checks} className={styles.form}>
      <CheckoutHeading title="نشانی صورت‌حساب" icon="location_on" />
      <Address state={state} of="billing" />
      <Card>
        <SwitchTile
          title="ارسال به نشانی دیگر"
          checked={differentAddress}
          disabled={busy}
          onChange={(isDifferent) => state.setDifferentAddress(isDifferent)}
        />
      </Card>
      {differentAddress && (
        <>
          <CheckoutHeading title="نشانی تحویل" icon="location_on" />
          <Address state={state} of="shipping" />
        </>
      )}
      <Contact state={state} />
    </Form>
  );
}

function Address({ state, of: role }: AddressProps) {
  if (state.savedAddressesEnabled) return <SavedAddressCard state={state} of={role} />;
  return (
    <>
      <Fields state={state} of={role} />
      {state.addressLocationsEnabled && <Location state={state} of={role} />}
    </>
  );
}

function SavedAddressCard({ state, of: role }: AddressProps) {
  const address = state.selectedAddresses.get(role);
  return (
    <div data-field={role}>
      <Card className={styles.address}>
        <ListTile
          leading="location_on"
          title={
            address?.label ?? (state.isReadingBook ? 'در حال دریافت نشانی‌ها…' : 'انتخاب یا افزودن نشانی')
          }
          subtitle={address?.summary}
          trailing={<Icon name="chevron_right" />}
          disabled={state.checkout.busy}
          onPress={() => void state.chooseAddress(role)}
        />
        {!address && <RoomForAddress />}
      </Card>
    </div>
  );
}

/** As high as most addresses are, whatever the size of the text. */
function RoomForAddress() {
  return (
    <div className={styles.room} aria-hidden>
      <ListTile
        leading="location_on"
        title="خانه"
        subtitle="تهران، خیابان آزادی، کوچه بهاران، پلاک ۲۴، طبقه ۲، واحد ۴"
        trailing={<Icon name="chevron_right" />}
      />
    </div>
  );
}

/** The fields of an address; with `isContact` those that describe the person. */
function Fields({ state, of: role, isContact = false }: AddressProps & { isContact?: boolean }) {
  const { checkout } = state;
  const fields = AddressField.listOf(checkout.offer.schema[role], checkout[role]);
  return fields.map((field) => {
    const { key, identity } = field;
    if (contactKeys.includes(key) !== isContact) return null;
    return (
      <AddressFormField
        key={`${role}.${identity}`}
        field={field}
        enabled={!checkout.busy}
        markRequired
        onChanged={(text) =>
          isContact ? state.changeContact(key, text) : state.changeField(role, key, text)
        }
      />
    );
  });
}

function Location({ state, of: role }: AddressProps) {
  const { busy } = state.checkout;
  return (
    <AddressLocationCard
      location={state.locationOf(role)}
      onPick={busy ? undefined : () => void state.pickLocation(role)}
      onClear={busy ? undefined : () => state.clearLocation(role)}
    />
  );
}

function Contact({ state }: StepProps) {
  const { billing, offer, busy } = state.checkout;
  const fields = AddressField.listOf(offer.schema.billing, billing).filter(({ key }) =>
    contactKeys.includes(key),
  );
  if (fields.length === 0) return null;
  const isMissing = fields.some(({ isRequired, value }) => isRequired && value.trim() === '');
  return (
    <>
      <CheckoutHeading title="اطلاعات تماس" icon="person" />
      {state.editContact || isMissing ? (
        <div className={styles.form} data-field="contact">
          <Fields state={state} of="billing" isContact />
        </div>
      ) : (
        <Card className={styles.contact}>
          <Person billing={billing} />
          <Button variant="text" icon="edit" busy={busy} onClick={() => state.showContactFields()}>
            ویرایش اطلاعات تماس
          </Button>
        </Card>
      )}
    </>
  );
}

function Person({ billing }: { billing: JsonObject }) {
  const { first_name: first, last_name: last, phone, email } = billing;
  const name = [first, last].filter(isFilled).join(' ');
  return (
    <>
      {name !== '' && <strong>{name}</strong>}
      {isFilled(phone) && <bdi dir="ltr">{persianPhoneDisplay(phone)}</bdi>}
      {isFilled(email) && <bdi dir="ltr">{email}</bdi>}
    </>
  );
}

function isFilled(value: unknown): value is string {
  return typeof value === 'string' && value.trim() !== '';
}
