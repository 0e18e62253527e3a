/*
 * Shows the theme's colours as swatches, each named after its ground and written in the colour
 * that belongs on it. The pairs in `roles` become CSS variables at render time, so the swatches
 * follow the theme that is in force.
 */
import { Specimen } from './section.tsx';
import styles from './showcase.module.css';

/** Each ground with what is written on it: a role, or a colour. */
const roles = {
  background: 'on-surface',
  surface: 'on-surface',
  primary: 'on-primary',
  'primary-container': 'on-primary-container',
  secondary: 'on-secondary',
  'secondary-container': 'on-secondary-container',
  tertiary: 'on-tertiary',
  'tertiary-container': 'on-tertiary-container',
  error: 'on-error',
  'error-container': 'on-error-container',
  'surface-container-lowest': 'on-surface-variant',
  'surface-container-low': 'on-surface-variant',
  'surface-container': 'on-surface-variant',
  'surface-container-high': 'on-surface-variant',
  'surface-container-highest': 'on-surface-variant',
  'inverse-surface': 'inverse-on-surface',
  'outline-variant': 'on-surface',
  outline: 'surface',
  'hero-gradient': 'white',
  'primary-background': 'on-primary',
};

export function ColorsSection() {
  // The text's name is also the fallback of its variable: `hero-gradient` gives `var(--white,
  // white)`, which comes out as plain white where no `--white` is defined.
  return (
    <Specimen title="نقش‌ها">
      <div className={styles.swatches} dir="ltr">
        {Object.entries(roles).map(([ground, text]) => (
          <div
            key={ground}
            className={styles.swatch}
            style={{ background: `var(--${ground})`, color: `var(--${text}, ${text})` }}
          >
            {ground}
          </div>
        ))}
      </div>
    </Specimen>
  );
}
