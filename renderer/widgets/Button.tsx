import type { ButtonHTMLAttributes, ReactNode, Ref } from 'react';
import { joinClassNames } from './joinClassNames';
import { Tooltip } from './Tooltip';
import './Button.css';

interface ButtonProps extends ButtonHTMLAttributes<HTMLButtonElement> {
  tone?: 'plain' | 'primary' | 'quiet' | 'danger';
  /** 28 px in bars, 34 in forms and dialogs, 40 for the one main action of a page. */
  size?: 'normal' | 'large' | 'main';
  ref?: Ref<HTMLButtonElement>;
}

export function Button({ tone = 'plain', size = 'normal', className, ...rest }: ButtonProps) {
  const classes = joinClassNames(
    'tl-button',
    tone !== 'plain' && `tl-button--${tone}`,
    size !== 'normal' && `tl-button--${size}`,
    className,
  );
  return <button type="button" className={classes} {...rest} />;
}

/** A button that shows only an icon: `label` is its tooltip and its name for assistive technology. */
export function IconButton({
  label,
  children,
  ...rest
}: ButtonProps & { label: string; children: ReactNode }) {
  return (
    <Tooltip text={label}>
      <Button
        tone="quiet"
        aria-label={label}
        {...rest}
        className={joinClassNames('tl-button--icon', rest.className)}
      >
        {children}
      </Button>
    </Tooltip>
  );
}
